// What rooms above the model keep for one report. The model owns it without knowing what it is.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

class RFRoomStates {
public:
    RFRoomStates() = default;
    RFRoomStates(const RFRoomStates&) = delete;

    // Null before its first use.
    template <typename State>
    State* find() const {
        const size_t slot = slotOf<State>();
        return slot < m_states.size() ? static_cast<State*>(m_states[slot].get()) : nullptr;
    }

    // Made from the arguments on its first use.
    template <typename State, typename... Arguments>
    State& of(Arguments&&... arguments) {
        if (State* state = find<State>())
            return *state;
        const auto made = std::make_shared<State>(std::forward<Arguments>(arguments)...);
        m_states.resize(std::max(m_states.size(), slotOf<State>() + 1));
        m_states[slotOf<State>()] = made;
        if constexpr (requires { made->reportEnded(); })
            m_endings.push_back([made = made.get()] { made->reportEnded(); });
        return *made;
    }

    // The report has ended, but may still be worked on. What hosts or users would notice goes now.
    void end() {
        for (const std::function<void()>& ending : std::exchange(m_endings, {}))
            ending();
    }

    // A state that goes may still look for the others.
    void clear() {
        for (size_t slot = m_states.size(); slot-- > 0;)
            std::exchange(m_states[slot], nullptr);
    }

private:
    template <typename State>
    static size_t slotOf() {
        static const size_t slot = s_slotCount++;
        return slot;
    }

    static inline std::atomic<size_t> s_slotCount = 0;
    std::vector<std::shared_ptr<void>> m_states;
    std::vector<std::function<void()>> m_endings;
};
