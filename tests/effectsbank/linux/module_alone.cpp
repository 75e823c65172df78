/*
 * Checks that a module which can't start a thread answers a request for an instance with null, and
 * makes instances again once threads can be had.
 */
#include "../../support/linux/no_threads_left.h"
#include "module.h"

#include "pluginterfaces/vst/ivstcomponent.h"

#include <gtest/gtest.h>

using namespace Steinberg;

TEST(EffectsBankModule, TellsAHostThatHasNoThreadLeftForIt)
{
    host::Module module(EFFECTS_BANK);
    PClassInfo info;
    ASSERT_EQ(module.factory().getClassInfo(0, &info), kResultOk);
    const auto make = [&] {
        void* made = nullptr;
        module.factory().createInstance(info.cid, Vst::IComponent::iid, &made);
        return owned(static_cast<Vst::IComponent*>(made));
    };
    const auto first = make(); // with a thread for all instances
    ASSERT_TRUE(first);
    {
        // Holds for this block only, so the last make() finds threads again.
        const NoThreadsLeft trouble;
        EXPECT_FALSE(make());
    }
    EXPECT_TRUE(make());
}
