// The frame around every operation of a channel.
#pragma once

#include "fdt/Channel.h"
#include "fdt/DTMBase.h"

// Runs the work of a channel operation through the owner DTM's AnswerCall and holds an activity of
// the owner until that has returned; AskHandler builds on it to pass string requests to the
// communication handler.
template <class... ResultAndWork>
HRESULT CChannel::Answer(const EntryPoint& entry, ResultAndWork&&... resultAndWork) {
    std::optional<CActivities::Activity> activity;
    // A channel without an owner still answers, only without an activity.
    if (m_properties.owner != nullptr)
        activity.emplace(m_properties.owner->GetActivities());
    return AnswerCall(m_properties.owner, entry, std::forward<ResultAndWork>(resultAndWork)...);
}

template <class... Texts>
HRESULT CChannel::AskHandler(const EntryPoint& entry, VARIANT_BOOL* accepted,
                             HandlerRequest<Texts...> request, Texts... texts) {
    return Answer(entry, accepted, [&](bool& isAccepted) {
        isAccepted = (RequireCommunicationHandler(entry.location).*request)(
            _bstr_t::FromBSTR(texts)..., m_properties.communicationContext);
    });
}
