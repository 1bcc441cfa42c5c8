/*
 * Joins the separate groups of actions into the one object that the page uses, all built on the
 * same room. The mute functions come from microphones and the room's selfUnmute, and are handed on
 * as bare functions, so they must work without their owner as this.
 */
import type { Microphones } from '../microphone/Microphones'
import type { RoomClient } from '../RoomClient'
import { createAudienceActions } from './audienceActions'
import { createBreakoutActions } from './breakoutActions'
import { createChatActions } from './chatActions'
import { createConnectionActions } from './connectionActions'
import { createContractActions } from './contractActions'
import { createPeopleActions } from './peopleActions'
import { createPointerActions } from './pointerActions'
import type { RoomActions } from './RoomActions'
import { createSessionActions } from './sessionActions'
import { createShareActions } from './shareActions'
import { createStageActions } from './stageActions'

export function createRoomActions(room: RoomClient, microphones: Microphones): RoomActions {
  // In a spread a later group replaces an earlier one, so two groups must not use the same action
  // name.
  return {
    ...createChatActions(room),
    ...createStageActions(room),
    ...createShareActions(room),
    ...createPointerActions(room),
    ...createAudienceActions(room),
    ...createPeopleActions(room),
    ...createSessionActions(room),
    ...createBreakoutActions(room),
    ...createContractActions(room),
    ...createConnectionActions(room),
    registerMuteCallbacks: microphones.register,
    clearSelfForceMute: room.selfUnmute.arm,
    voidSelfUnmuteRestore: room.selfUnmute.voidRestore,
    // Returns a copy, so a caller that sets a field on it does not change the counts kept by
    // microphones.
    getLocalMuteActions: () => ({ ...microphones.counts }),
  }
}
