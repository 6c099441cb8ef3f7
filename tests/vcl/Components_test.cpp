// Who owns whom, who hears of whose end, and in which order a form comes to life.
#include <gtest/gtest.h>

#include "vcl/Building.h"

namespace {
String story;

struct TActor : TComponent {
    void Loaded() override { story += Name + (Owner()->IsLoading() ? L"? " : L" "); }
    void Shutdown() override {
        story += L"-" + Name + L" ";
        TComponent::Shutdown();
    }
    void Notification(TComponent* component, TOperation operation) override {
        if (operation == opRemove) story += Name + L" misses " + component->Name + L" ";
    }
};

struct TPlay : TActor {
    void AfterCreation() override {
        TLoading loading(this);
        Name = L"play";
        Build();
        loading.Finish();
    }
    void Build() override {
        Make<TActor>(this, L"a");
        Make<TActor>(this, L"b");
    }
    void Loaded() override { story += L"play "; }
};
}  // namespace

TEST(Components, AreLoadedWhenTheWholeFormIsBuilt) {
    story.clear();
    const TOwned<TPlay> play(Create<TPlay>(nullptr));
    EXPECT_EQ(story, L"play a b ");
    EXPECT_EQ(play->FindComponent(L"B")->Name, L"b");
}

TEST(Components, GoWithTheirOwnerAndTellWhoAsked) {
    const TOwned<TActor> witness(Create<TActor>(nullptr));
    witness->Name = L"witness";
    auto* play = Create<TPlay>(nullptr);
    TComponent* b = play->FindComponent(L"b");
    b->FreeNotification(witness.get());
    const TWeakRef<TComponent> reference(b);
    {
        const TCallScope running;  // as in a message handler: the memory stays
        story.clear();
        play->Free();
        EXPECT_FALSE(reference);
        EXPECT_EQ(b->Name, L"b");
    }
    EXPECT_EQ(story, L"-play -b witness misses b -a ");
}

// The end of an object waits for its turn, though it is asked for by what has to come before.
TEST(Components, AreFreedBehindAllThatWaitsForTheEndOfTheCalls) {
    story.clear();
    {
        const TCallScope running;
        AfterCalls([] {
            const TCallScope inner;
            AfterCalls([] { story += L"end"; });
        });
        AfterCalls([] { story += L"work "; });
    }
    EXPECT_EQ(story, L"work end");
}

TEST(Components, ThatFailToBuildLeaveNothing) {
    struct TFlop : TPlay {
        void Build() override {
            TPlay::Build();
            throw Exception(L"no");
        }
    };
    story.clear();
    EXPECT_THROW(Create<TFlop>(nullptr), Exception);
    EXPECT_EQ(story, L"-play -b -a ");
    Create<TPlay>(nullptr)->Free();  // loading is over
    EXPECT_EQ(story, L"-play -b -a play a b -play -b -a ");
}
