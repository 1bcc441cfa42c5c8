/*
 * Checks the rules for tiles together: merging the room's marks, ordering the stage, choosing the
 * host and naming the reason for a missing picture. Most cases use small tiles whose id is also
 * their uid.
 */
import { describe, expect, it } from 'vitest'
import { getLayoutConfig } from '../layouts/layoutConfigs'
import { isHostTile, resolveHostTileInfo, showsHostWords } from './hostTile'
import type { TileFacts } from './TileFacts'
import { mergeTileMarks } from './tileMarks'
import { type OrderFacts, orderSpotlighted, orderStageTiles } from './tileOrder'
import { tileVideoStatus } from './tileVideoStatus'

const tile = (id: string, facts?: Partial<TileFacts>): TileFacts => ({ id, rawUid: id, ...facts })
const ids = (tiles: readonly TileFacts[]) => tiles.map(({ id }) => id).join(' ')

describe('marks', () => {
  it('finds a tile by its uid, its participant id, or as the local person, and leaves the others alone', () => {
    const tiles = [tile('1', { isLocal: true }), tile('2', { participantId: 'p2' }), tile('3'), tile('4')]
    // The null record is skipped. `p2` is listed twice, and the later record counts.
    const [own, second, third, fourth] = mergeTileMarks(tiles, {
      sharedRaisedHands: [null, { uid: 3, raisedAt: 99 }],
      brbParticipants: [{ participantId: 'me' }],
      spotlightedParticipants: [{ participantId: 'p2' }, { agoraUid: '3' }, { participantId: 'p2' }],
      localParticipantIds: ['me'],
    })
    // The tile has no participant id of its own; `me` matches through the local ids.
    expect(own).toMatchObject({ isAway: true, hasRaisedHand: false })
    // Position 2 in the list replaces position 0 for the same key.
    expect(second).toMatchObject({ isSpotlighted: true, spotlightOrder: 2 })
    // The number 3 matches the text "3", because keys are built from texts.
    expect(third).toMatchObject({ hasRaisedHand: true, handRaisedAt: 99, spotlightOrder: 1 })
    expect(fourth).toBe(tiles[3])
  })

  it('gives each place of the spotlight list to one tile', () => {
    // Tiles 1 and 2 both claim place 0, so tile 2 drops out. Tile 3 has no place and comes last.
    const lit = [2, 0, 0, undefined, 1].map((spotlightOrder, index) =>
      tile(`${index}`, { isSpotlighted: true, spotlightOrder }),
    )
    expect(ids(orderSpotlighted(lit))).toBe('1 4 0 3')
  })
})

describe('order', () => {
  // The local tile is first, which matters for the layout that would otherwise show only that
  // person.
  const tiles = [
    tile('me', { isLocal: true }),
    tile('dark', { isCameraOn: false }),
    tile('starting', { isCameraOn: false, isCameraStarting: true }),
    tile('host', { role: 'owner' }),
  ]
  // The gallery keeps its order whoever speaks. With both hide options, `me` and `dark` go, but
  // `starting` stays because its picture is expected. A pin beats the active speaker, and
  // `stage_host` brings the remote owner forward.
  it.each<[string, Partial<OrderFacts>, string]>([
    ['gallery', { activeSpeakerId: 'host' }, 'me dark starting host'],
    ['gallery', { hideSelfView: true, hideNoVideoParticipants: true }, 'starting host'],
    ['speaker_top', { lastSpeakerId: 'dark' }, 'dark me starting host'],
    ['speaker_top', { activeSpeakerId: 'host', pinnedId: 'dark' }, 'dark me starting host'],
    ['stage_host', {}, 'host me dark starting'],
  ])('%s with %o', (layout, facts, order) => {
    expect(ids(orderStageTiles(tiles, { config: getLayoutConfig(layout), ...facts }))).toBe(order)
  })

  it('lets nobody speak who is muted, and keeps unchanged tiles the same objects', () => {
    // The local microphone's state overrides the tile's own, so `me` is muted although named as
    // the active speaker.
    const [own, other] = orderStageTiles(tiles, { config: {}, activeSpeakerId: 'me', isMuted: true })
    expect(own).toMatchObject({ isMuted: true, isSpeaking: false })
    // Identity is checked here, not just equal content.
    expect(other).toBe(tiles[1])
  })
})

describe('the host', () => {
  it('is known by uid before participant id, and is never a share', () => {
    const host = tile('5', { participantId: 'p9' })
    expect(isHostTile(host, { hostParticipantId: 'p9' })).toBe(true)
    // Once a host uid is given, a matching participant id no longer helps.
    expect(isHostTile(host, { hostParticipantId: 'p9', hostAgoraUid: '77' })).toBe(false)
    // If the local person hosts, a remote tile cannot be the host, even with the right uid.
    expect(isHostTile(host, { hostAgoraUid: '5', localIsHost: true })).toBe(false)
    expect(isHostTile({ ...host, isScreenShare: true }, { hostAgoraUid: '5' })).toBe(false)
  })

  // Ranks are texts: "0:30" for the owner sorts before "1:20" for the admin. Between two admins
  // "1:100" sorts before "1:20", so 100 wins although it is the larger number. In the last case
  // the owner is reconnecting and 7 has no manager role, so the named host stays.
  it.each([
    [[tile('20', { role: 'admin' }), tile('30', { role: 'owner' })], '30'],
    [[tile('20', { role: 'admin' }), tile('100', { role: 'admin' })], '100'],
    [[tile('30', { role: 'owner', isReconnecting: true }), tile('7')], 'gone'],
  ])('is picked alike on every screen when the named one is away', (tiles, uid) => {
    expect(resolveHostTileInfo(tiles, { hostAgoraUid: 'gone' }).hostAgoraUid).toBe(uid)
  })

  it('leaves the words that were written for them to nobody who stands in or hosts after them', () => {
    // The words belong to uid 20, so a host with uid 7 does not get them.
    const branding = { showLowerThird: true, lowerThirdName: 'Ada', lowerThirdHostUid: '20' }
    const wears = (uid: string) => showsHostWords(tile(uid), branding, { hostAgoraUid: uid })
    expect([wears('20'), wears('7')]).toEqual([true, false])
  })
})

// Most rows set two facts to show which reason goes first.
it.each<[Partial<TileFacts>, string]>([
  [{ callInterrupted: true, isCameraOn: false }, 'On a call'],
  [{ isReconnecting: true, isVideoFallback: true }, 'Reconnecting'],
  [{ isCameraStarting: true, isCameraOn: false }, 'Loading video'],
  [{ isVideoNotArriving: true, isCameraOn: false }, 'Camera off'],
  [{ isVideoNotArriving: true, isCameraOn: true }, 'No picture from camera'],
])('a tile with %o says "%s"', (facts, label) => {
  // `String` takes the translator's place and returns each sentence unchanged.
  expect(tileVideoStatus(tile('1', facts), String).statusLabel).toBe(label)
})
