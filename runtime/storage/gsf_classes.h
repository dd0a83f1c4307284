// libgsf registers each of its classes at the first use, which two threads may make at the same time: they all get
// ready before.
#pragma once

#include <gsf/gsf.h>

inline void ShrRegisterGsfClasses() {
    [[maybe_unused]] static const bool isDone = (gsf_init(), true);
}
