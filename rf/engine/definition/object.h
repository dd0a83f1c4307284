// The roots of everything a definition is made of.
#pragma once

#include "rf/engine/definition/attributes/attributes.h"

class IRFVisitor;

class RFObject {
public:
    virtual ~RFObject() = default;
    RFObject() = default;
    RFObject(const RFObject&) = delete;
    RFObject& operator=(const RFObject&) = delete;

    // The attributes of the class, its groups included.
    virtual const RFAttributeTable& attributes() const = 0;

    virtual RFOutcome Describe(RFDescribeContext& context, std::u16string_view name) const {
        return attributes().describe(context, *this, name);
    }
    virtual RFOutcome Modify(RFModifyContext& context, std::u16string_view name) {
        return attributes().modify(context, *this, name);
    }
    virtual void WriteSyntax(RFSyntaxWriter&) const = 0;

    // Called by a Modify: beforeChange before it reads the new value of an attribute, afterChange once the value is
    // set. The object can redraw what it covered before and what it covers now, and follow other data than before.
    virtual void beforeChange(RFModifyContext&, const RFAttribute&) {}
    virtual void afterChange(RFModifyContext&, const RFAttribute&) {}
};

class RFVisualObject : public RFObject {
public:
    virtual int Accept(IRFVisitor&) = 0;
};
