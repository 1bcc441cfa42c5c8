/*
 * Joins the parts of the live room into one family for a platform. `routes` registers the HTTP
 * doors, subscribes the followers, brings stored rooms back and then answers each new socket. All
 * of them share the one object from `liveOf`, and with it the same rooms. Changes are saved at
 * three points: before records are committed, before socket messages go out and before HTTP
 * answers are sent. A timer also marks occupied rooms as changed, so that quiet ones are saved
 * too.
 */
import { auctionHandlers } from '../commerce/auctions/auctionHandlers'
import { checkoutHandlers } from '../commerce/orders/ordersInRooms'
import { contractElementHandlers } from '../contracts/element/contractElementHandlers'
import { contractShareHandlers } from '../contracts/live/contractShareHandlers'
import { contractProposalHandlers } from '../contracts/live/proposals'
import { holdOutgoing } from '../ground/sockets/holdOutgoing'
import type { Family } from '../platform'
import { answerOxaSync, assistantHandlers, followRoomsAsAssistant } from './assistant/assistantHandlers'
import { tellWatching } from './audience/tellWatching'
import { viewerRoutes } from './audience/viewerRoutes'
import { answerViewers, followThoseSentAway } from './audience/viewerSocket'
import { breakoutHandlers } from './breakouts/breakoutHandlers'
import { runTimers } from './breakouts/breakoutTimers'
import { attachmentRoute } from './chat/attachmentRoute'
import { chatHandlers } from './chat/chatHandlers'
import { forgetChatFiles } from './chat/forgetChatFiles'
import { patientHandlers } from './clinic/patientHandlers'
import { endMeetingRoute } from './doors/endMeetingRoute'
import { lookupRoute } from './doors/lookupRoute'
import { roomPasswordRoutes } from './doors/roomPassword'
import { snapshotRoute } from './doors/snapshotRoute'
import { tokenRoutes } from './doors/tokenRoutes'
import { type LivePlatform, liveOf } from './live'
import { setMediaRules } from './mediaRules'
import { controlHandlers } from './people/controlHandlers'
import { endWithSignIn } from './people/endWithSignIn'
import { closeWhenEmpty, awaitReturn } from './people/leaveRoom'
import { listHandlers } from './people/listHandlers'
import { presenceHandlers } from './people/presenceHandlers'
import { putOffUnregistered } from './people/putOffUnregistered'
import { removalHandlers } from './people/removalHandlers'
import { roleHandlers } from './people/roleHandlers'
import { withdrawFromThoseOfStandIns } from './people/withdrawLostStanding'
import { questionHandlers } from './questions/questionHandlers'
import { questionRoutes } from './questions/questionRoutes'
import { answerRecapWatchers, recapRoutes } from './recap/recapRoutes'
import { installRoomSwitches } from './roomSwitches'
import { followGoodbyes } from './session/afterGoodbye'
import { endWithAccount } from './session/endWithAccount'
import { saveSessionRoute } from './session/saveSessionRoute'
import { sessionHandlers } from './session/sessionHandlers'
import { showStageAgain } from './session/showStageAgain'
import { answerConnection } from './socket/connection'
import type { Handlers } from './socket/roomCaller'
import { answerRoomRequests } from './socket/roomSocket'
import { speechHandlers } from './speech/speechHandlers'
import { speechRoutes } from './speech/speechRoutes'
import { annotationHandlers } from './stage/annotationHandlers'
import { deckHandlers } from './stage/deckHandlers'
import { elementHandlers } from './stage/elementHandlers'
import { pointerHandlers } from './stage/pointerHandlers'
import { sceneHandlers } from './stage/sceneHandlers'
import { shareHandlers } from './stage/shareHandlers'
import { webPageHandlers } from './stage/webPageHandlers'
import { whiteboardHandlers } from './stage/whiteboardHandlers'
import { followRoomsAsTranslator, translationHandlers } from './translation/translationHandlers'
import { answerWaitingGuests } from './waiting-room/guestSocket'
import { restoreWaitingRoom } from './waiting-room/keptGuests'
import { answerWaitingRoomManagers } from './waiting-room/managerSocket'
import { watchForMissingPatients } from './waiting-room/reviewWaitingRoom'

/**
 * One table of handlers, given both to the viewer routes and to the room socket. Where two groups
 * use the same key, the later spread silently replaces the earlier one, so a new handler needs a
 * key that no other group has.
 */
const HANDLERS: Handlers = {
  ...presenceHandlers,
  ...controlHandlers,
  ...roleHandlers,
  ...listHandlers,
  ...removalHandlers,
  ...chatHandlers,
  ...questionHandlers,
  ...sessionHandlers,
  ...elementHandlers,
  ...auctionHandlers,
  ...deckHandlers,
  ...webPageHandlers,
  ...sceneHandlers,
  ...shareHandlers,
  ...pointerHandlers,
  ...annotationHandlers,
  ...whiteboardHandlers,
  ...breakoutHandlers,
  ...patientHandlers,
  ...assistantHandlers,
  ...checkoutHandlers,
  ...contractElementHandlers,
  ...contractShareHandlers,
  ...contractProposalHandlers,
  ...speechHandlers,
  ...translationHandlers,
}

const STORED_EVERY_MS = 30_000

/**
 * Stores rooms with people in them also when nothing happens there. Otherwise a crash would lose
 * the time that they have spent.
 */
function storeQuietRooms({ platform, rooms }: LivePlatform) {
  // Each timer is set by the round before it, and its handle is thrown away. Nothing here can stop
  // the rounds.
  const arrange = () =>
    void platform.clock.after(STORED_EVERY_MS, () => {
      // The next round is arranged before the rooms are touched. If `changed` throws for one room,
      // the rounds still go on.
      arrange()
      // Marks the room as changed though nothing in it is different, which is what gets it saved.
      // Rooms without participants have no time to lose and are left out.
      for (const room of rooms.all()) if (room.participants.size > 0) room.changed()
    })
  arrange()
  platform.events.on('platform.reset', arrange)
}

/** The live rooms: their doors, and the socket that keeps everybody in step. */
export const liveFamily: Family = {
  routes(api, platform) {
    // `liveOf` keeps one object per platform, so what is set on `live` below is also what other
    // callers of `liveOf` see.
    const live = liveOf(platform)
    lookupRoute(api, live)
    roomPasswordRoutes(api, live)
    tokenRoutes(api, live)
    snapshotRoute(api, live)
    endMeetingRoute(api, live)
    saveSessionRoute(api, live)
    attachmentRoute(api, live)
    questionRoutes(api, live)
    recapRoutes(api, live)
    speechRoutes(api, live)
    viewerRoutes(api, live, HANDLERS)
    // The followers from here on are attached before `restoreAll` runs, so they are already
    // listening when the stored rooms come back.
    live.rooms.followChanges(withdrawFromThoseOfStandIns)
    setMediaRules(live)
    tellWatching(live)
    followThoseSentAway(live)
    showStageAgain(live)
    installRoomSwitches(live)
    endWithSignIn(live)
    endWithAccount(live)
    putOffUnregistered(live)
    followGoodbyes(live)
    followRoomsAsAssistant(live)
    followRoomsAsTranslator(live)

    // After a restart everybody has a while to come back.
    live.rooms.onRestored = (room) => {
      for (const participant of room.participants.values()) {
        // After a crash, all links are lost, though nothing has noted it.
        participant.person.connectionState = 'disconnected'
        // A time noted before the stop is kept. Otherwise the last save is the latest moment at
        // which the person is known to have been there: with `storedAt` at 12:00:10 and a crash at
        // 12:00:25, they count as gone since 12:00:10. Without a state the time stays null.
        participant.person.disconnectedAt ??= room.state?.storedAt ?? null
        awaitReturn(live, room, participant)
      }
      restoreWaitingRoom(live, room)
      watchForMissingPatients(live, room)
      // Timers don't outlive the process, so running breakouts need new ones. Breakouts with
      // another status get none.
      if (room.state?.breakouts?.status === 'active') runTimers(live, room, room.state.breakouts)
      // Nobody has stored why the host was gone. An audience takes its seats again, and may still wait.
      closeWhenEmpty(live, room, true)
    }
    // This must come after `onRestored` is set. Rooms restored earlier would miss the callback,
    // and their people would still count as connected, with nobody awaiting their return.
    live.rooms.restoreAll()
    storeQuietRooms(live)
    forgetChatFiles(live)
    // A session and the records that belong to it are stored as one, and before any page hears of it.
    platform.records.beforeEachCommit(live.rooms.saveChanges)
    holdOutgoing(platform.sockets, live.rooms.saveChanges)
    // Fastify waits for this hook before it sends an answer, and a failed save turns the answer
    // into an error. A hook that resolves to something other than undefined replaces the body, so
    // `saveChanges` must not return a value.
    api.addHook('onSend', async () => live.rooms.saveChanges())

    // At this point nothing tells whether a socket belongs to a participant, a viewer or a waiting
    // guest, so each gets all of these listeners.
    platform.sockets.on('connection', (socket) => {
      answerConnection(live, socket)
      answerRoomRequests(live, socket, HANDLERS)
      answerViewers(live, socket)
      answerOxaSync(live, socket)
      answerWaitingGuests(live, socket)
      answerWaitingRoomManagers(live, socket)
      answerRecapWatchers(live, socket)
    })
  },
}
