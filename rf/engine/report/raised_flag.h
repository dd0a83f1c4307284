#pragma once

// Raises a flag while work goes on that may throw.
class RFRaisedFlag {
public:
    explicit RFRaisedFlag(bool& flag) : m_flag(flag) { flag = true; }
    ~RFRaisedFlag() { m_flag = false; }
    RFRaisedFlag(const RFRaisedFlag&) = delete;

private:
    bool& m_flag;
};
