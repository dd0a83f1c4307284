// What a service has answered, as rows of texts.
#pragma once

#include "runtime/soap/http.h"
#include "runtime/soap/wsdl.h"

class ShrSoapAnswer {
public:
    // Throws ShrSoapError for a fault, and for whatever is no answer to the operation.
    ShrSoapAnswer(const ShrSoapOperation& operation, const ShrHttpAnswer& answer);

    using Text = std::optional<std::string_view>; // nothing: null, or left out
    using TakeRow = std::function<void(std::span<const Text>)>;

    // One row for each element of an array or for a structure, with a text for each of the fields that
    // ShrSoapRowFields names. Without a parameter, the parameters themselves are one structure.
    void forEachRow(const ShrSoapField* parameter, const TakeRow& take) const;
    Text textOf(const ShrSoapField& parameter) const;

private:
    class Reader;
    // An element or an attribute. 0 is none: it is the document, which is nobody's child.
    using Index = uint32_t;
    struct Node {
        uint32_t name = 0, text = 0, textEnd = 0; // in m_texts; the name ends where the text begins
        Index child = 0, next = 0;
        bool isNil = false, isAttribute = false;
    };

    std::string_view name(Index) const;
    std::string_view text(Index) const;
    Index find(Index from, std::string_view name, bool isAttribute = false) const; // it or one of its later siblings
    Index child(Index parent, std::string_view name) const { return parent ? find(m_nodes[parent].child, name) : 0; }
    std::string faultText(Index fault) const;
    void readFields(Index structure, std::span<const ShrSoapField> fields, std::span<Text> row) const;

    const ShrSoapType& m_parameters;
    std::vector<Node> m_nodes;
    std::string m_texts;
    Index m_holder = 0; // of the parameters
};

// The columns of the rows that a parameter gives; see forEachRow.
std::span<const ShrSoapField> ShrSoapRowFields(const ShrSoapOperation& operation, const ShrSoapField* parameter);
