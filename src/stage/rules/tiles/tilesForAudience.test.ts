/*
 * Checks who appears on an audience page for a plain viewer, a room manager and the recorder.
 */
import { expect, it } from 'vitest'
import { tilesForAudience } from './tilesForAudience'

const TILES = [
  { participantId: 'host' },
  { participantId: 'promoted', role: 'viewer' },
  { participantId: 'demoted', role: 'presenter' },
  { participantId: 'lit', role: 'viewer', isSpotlighted: true },
  { participantId: 'asking', role: 'viewer', hasRaisedHand: true },
  { participantId: 'unknown', isCameraOn: true },
]
/**
 * Assigned roles override those on the tiles: `promoted` gets in as presenter, while `demoted`
 * stays out although its tile still says presenter.
 */
const ROOM = { hostId: 'host', cohostIds: [], roleAssignments: { promoted: 'presenter', demoted: 'viewer' } }

it.each([
  [{}, []],
  [{ managesRoom: true }, ['asking']],
  [{ isRecorder: true }, ['unknown']],
])('shows the stage, and to %j also %j', (who, more) => {
  // The defaults describe a plain viewer; each case overrides one of them.
  const shown = tilesForAudience(TILES, { ...ROOM, managesRoom: false, isRecorder: false, ...who })
  expect(shown.map(({ participantId }) => participantId)).toEqual(['host', 'promoted', 'lit', ...more])
})
