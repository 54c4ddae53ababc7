// The device of a DTM: what talks to it, what describes it and what is done with it.
#pragma once

#include "FF/BusInfoBuilder.h"
#include "FF/FFDeviceModel.h"
#include "dtm/DeviceVariables.h"
#include "dtm/DtmSpecific/ActuatorDescription.h"
#include "dtm/OnlinePreparation.h"
#include "dtm/OnlineView.h"
#include "dtm/OnlineWriter.h"
#include "dtm/ParameterEdits.h"
#include "dtm/Transfers.h"
#include "fdt/DTMBase.h"

// Each uses only what stands above it.
struct CActuator {
    // The members are built in the order of their declaration below, whatever the order here.
    // Moving one can hand another a reference to something not yet constructed.
    CActuator(CDTMBase& dtm, CStringObject& tag)
        : provider(dtm, dtm, [this](bool isLost) { preparation.ForgetConnection(isLost); }),
          model(access, capabilities, dtm, description),
          preparation(model, access, dtm.GetUIManager(), dtm),
          transfers(model, dtm.GetPersistenceManager(), dtm, dtm, dtm.GetUIManager()),
          edits(model, dtm.GetPersistenceManager(), dtm, dtm),
          writer(model, dtm, dtm.GetUIManager()),
          onlineView(model),
          variables(tag, busInformation, access, preparation) {}

    // The callback reaches down to preparation, which is built later, so it must not be called
    // before the whole actuator stands. It also holds this: the actuator has to stay at its
    // address.
    CCommunicationProvider provider;
    // Likewise looks ahead, to writer. Destruction runs upwards, so writer is gone before access
    // is.
    CFFH1AccessSynchron access{provider, [this] { writer.DiscardEditsForFormerDevice(); }};
    CCffExtractor capabilities;
    CActuatorDescription description;
    CFFDeviceModel model;
    CFFBusInfoBuilder busInformation;

    COnlinePreparation preparation;
    CTransfers transfers;
    CParameterEdits edits;
    COnlineWriter writer;
    COnlineView onlineView;
    CDeviceVariables variables;
};
