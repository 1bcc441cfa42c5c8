/*
 * Merges the room's action handlers into one table and the looks that go with them into another;
 * where two groups share a name, the later spread wins.
 */
import type { OxaHandlers } from '../outcomes'
import { BREAKOUT_ACTIONS, BREAKOUT_LOOKS } from './breakoutActions'
import { SCENE_ACTIONS, SCENE_LOOKS } from './sceneActions'
import { SETTING_ACTIONS } from './settingActions'
import { WAITING_ACTIONS, WAITING_LOOKS } from './waitingActions'

/** What the assistant does to the room as a whole. */
export const OXA_ROOM_ACTIONS: OxaHandlers = {
  ...SETTING_ACTIONS,
  ...SCENE_ACTIONS,
  ...WAITING_ACTIONS,
  ...BREAKOUT_ACTIONS,
}

export const OXA_ROOM_LOOKS: OxaHandlers = { ...SCENE_LOOKS, ...WAITING_LOOKS, ...BREAKOUT_LOOKS }
