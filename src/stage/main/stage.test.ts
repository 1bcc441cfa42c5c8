/*
 * Checks the path from the facts about a session to the boxes and videos of its stage. Most cases
 * go through draw, which feeds the result of resolveStage into arrangeStage, as both must agree on
 * kind, order and places. The later groups pass that result on to tilesInView and
 * listVisibleVideos, or call the swipe functions directly. Nothing is rendered, and the cases
 * share only constant screens and small builders.
 */
import { describe, expect, it } from 'vitest'
import type { RemoteVideoTrack } from '@/realtime/media/tracks'
import type { Box } from '../geometry/boxes'
import { STAGE_LAYOUT_CONFIGS } from '../rules/layouts/layoutConfigs'
import { sceneCanvasTemplate } from '../rules/scenes/canvasTemplates'
import type { StageParticipant } from '../tile/StageSurroundings'
import type { ArrangementFacts } from './arrangement/Arrangement'
import { arrangeStage } from './arrangement/arrangeStage'
import { tilesInView } from './arrangement/tilesInView'
import { dragOffset, pageAfterSwipe } from './gallery/swipe'
import { resolveStage, type StageFacts, withAnnouncedScreenShare } from './resolveStage'
import { listVisibleVideos } from './visibleVideos'

/**
 * Person 0 is the viewer. Ids and uids are the same digits, so expected tiles and expected uids
 * can be read alike.
 */
const people = (count: number): StageParticipant[] =>
  Array.from({ length: count }, (_, index) => ({ id: `${index}`, rawUid: `${index}`, isLocal: index === 0 }))

const DESK = {
  size: { width: 1400, height: 740 },
  isPhoneStage: false,
  isCompactPhone: false,
  isStacked: false,
  isRecorderMode: false,
  pageSize: 25,
}
const PHONE = { ...DESK, size: { width: 378, height: 660 }, isPhoneStage: true, isStacked: true, pageSize: 6 }
const SCREENS = {
  desk: DESK,
  recorder: { ...DESK, isRecorderMode: true },
  phone: PHONE,
  sideways: { ...PHONE, size: { width: 760, height: 320 }, isCompactPhone: true },
}

/**
 * The screen is spread last, so a case can replace the defaults of the view, such as page 0, or
 * add cards.
 */
function draw(facts: Partial<StageFacts>, screen: typeof DESK & Partial<ArrangementFacts> = DESK) {
  const resolution = resolveStage({ participants: people(3), layout: 'gallery', ...facts })
  const view = { aspectOf: () => 16 / 9, hasContent: !!resolution.shareParticipant, page: 0, paneRatio: 0.2 }
  return {
    ...resolution,
    ...arrangeStage({ ...resolution, ...view, sceneItems: facts.sceneItems ?? [], ...screen }),
  }
}

// A row gives only what differs from three people in a gallery. The rows with a whiteboard and
// scenes fix the precedence: a share beats the whiteboard, and a scene takes in the share only if
// it has a box for it. The row with a null participant expects the empty stage that resolveStage
// returns when resolving throws.
it.each<[Partial<StageFacts>, string]>([
  [{ participants: [] }, 'EMPTY'],
  [{ whiteboardActive: true }, 'WHITEBOARD'],
  [{ whiteboardActive: true, isScreenSharing: true }, 'SHARE'],
  [{ sceneItems: sceneCanvasTemplate('demo'), isScreenSharing: true }, 'SCENE'],
  [{ sceneItems: sceneCanvasTemplate('panel'), isScreenSharing: true }, 'SCENE_SHARE'],
  [{ layout: 'speaker_top' }, 'FEATURED_FILMSTRIP'],
  [{ layout: 'speaker_top', isLivePhone: true }, 'GRID'],
  [{ layout: 'webinar', participants: people(1) }, 'TERMINAL'],
  [{ layout: 'webinar' }, 'GRID'],
  [{ layout: 'stage_host' }, 'TERMINAL'],
  [{ layout: 'stage_host', isAudienceOnly: true }, 'GRID'],
  [{ pinnedId: '2' }, 'TERMINAL'],
  [{ pinnedId: 'somebody who left' }, 'GRID'],
  [{ participants: [null as never] }, 'EMPTY'],
])('%j draws %s', (facts, kind) => expect(draw(facts).stageKind).toBe(kind))

// In the last row the speaker is the viewer and is dropped, so the host, 2, comes before person 1.
// In the first two nobody is left among the speakers and there is no host, so the first other
// camera, 1, is shown.
it.each<[string, Partial<StageFacts>, string]>([
  ['the last speaker has left', { lastSpeakerId: 'gone' }, '1'],
  ['this person speaks in a breakout room', { activeSpeakerId: '0' }, '1'],
  ['this person speaks to a host', { activeSpeakerId: '0', host: { hostAgoraUid: '2' } }, '2'],
])('shows somebody else alone when %s', (_case, facts, id) => {
  expect(draw({ layout: 'focus', ...facts }).tiles[0]?.tile.id).toBe(id)
})

it('puts the same people into the same boxes of a scene on every page', () => {
  const host = { hostAgoraUid: '20' }
  // Each page lists its own person first, so the participants differ in order from page to page;
  // only the arrivals are the same.
  const seenBy = (ownUid: string, layout: string) => {
    const uids = [ownUid, ...['10', '20', '30', '40'].filter((uid) => uid !== ownUid)]
    const participants = uids.map((uid) => ({ id: uid, rawUid: uid, isLocal: uid === ownUid }))
    const arrivals = ['20', '40', '10', '30']
    const sceneItems = sceneCanvasTemplate('interview')
    return draw({ participants, arrivals, host, layout, sceneItems, activeSpeakerId: '30' }).tiles.map(
      ({ tile }) => tile.id,
    )
  }
  // The host, 20, leads and 40 follows as the earliest of the others. Neither the speaker, 30, nor
  // the page's layout may change that.
  expect(seenBy('20', 'gallery')).toEqual(['20', '40'])
  expect(seenBy('30', 'speaker_top')).toEqual(['20', '40'])
  expect(seenBy('10', 'stage_host')).toEqual(['20', '40'])
})

it('holds a place for an announced share, once', () => {
  const announced = withAnnouncedScreenShare(people(1), { presenterAgoraUid: 12345 })
  // The second call finds the placeholder by its id and only marks it again, so one person and one
  // share remain.
  expect(withAnnouncedScreenShare(announced, { presenterAgoraUid: 12345 })).toHaveLength(2)
  expect(draw({ participants: announced }).shareParticipant?.id).toBe('screen-999199189')
})

it('shows the screen of whom the room names, not the last picture of somebody whose computer died', () => {
  // The stub has just enough of a track to count as playable. Without a playable picture both
  // shares would stay, and the first one would be chosen.
  const videoTrack = {
    play() {},
    getMediaStreamTrack: () => ({ readyState: 'live' }),
  } as unknown as RemoteVideoTrack
  const shares = ['screen-1', 'screen-999199189'].map((id) => ({ id, isScreenShare: true, videoTrack }))
  const participants = withAnnouncedScreenShare(shares, { presenterAgoraUid: 12345 })
  expect(draw({ participants }).shareParticipant?.id).toBe('screen-999199189')
})

describe.each(Object.entries(SCREENS))('on the screen "%s"', (_, screen) => {
  // Boxes must share more than half a pixel in both directions to overlap, so touching edges and
  // rounding errors pass.
  const overlap = (one: Box, other: Box) =>
    Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x) > 0.5 &&
    Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y) > 0.5

  it.each([1, 2, 3, 5, 9, 25, 60])(
    'no layout of %i people is empty, overlaps or leaves the stage',
    (count) => {
      for (const layout of STAGE_LAYOUT_CONFIGS.keys())
        for (const isScreenSharing of [false, true]) {
          const { tiles, content, strip, stageKind } = draw(
            { participants: people(count), layout, isScreenSharing },
            screen,
          )
          // In PIP a camera lies on top of the content on purpose, so the content is left out of
          // the comparison there.
          const boxes = [...tiles, ...(content && stageKind !== 'PIP' ? [content] : [])].map(({ box }) => box)
          // Along the axis of a strip, boxes may reach to the strip's end, beyond the visible
          // stage.
          const end = {
            x: screen.size.width,
            y: screen.size.height,
            ...(strip && { [strip.axis]: strip.end }),
          }
          const isWrong = (box: Box) =>
            Math.min(box.x, box.y) < 0 ||
            Math.min(box.width, box.height) < 30 ||
            box.x + box.width > end.x ||
            box.y + box.height > end.y ||
            boxes.some((other) => other !== box && overlap(box, other))
          // Comparing the layout as well makes a failure name the layout that caused it.
          expect({ layout, isEmpty: boxes.length === 0, wrong: boxes.filter(isWrong) }).toEqual({
            layout,
            isEmpty: false,
            wrong: [],
          })
        }
    },
  )
})

it.each([
  ['a poll in the middle', 3, { x: 16, y: 220, width: 346, height: 260 }],
  ['an offer that leaves a strip', 3, { x: 60, y: 100, width: 310, height: 450 }],
  ['an offer over a gallery with pages', 8, { x: 0, y: 300, width: 378, height: 360 }],
])('on a phone, nobody stands under %s', (_, count, card) => {
  const { tiles } = draw({ participants: people(count) }, { ...PHONE, cards: [card] })
  // A card must not push anybody off the page: 3 people give 3 tiles, and 8 give the 6 of a
  // phone's page.
  expect(tiles).toHaveLength(Math.min(count, PHONE.pageSize))
  for (const { box } of tiles) {
    expect(box.width).toBeGreaterThan(50)
    // Each tile lies wholly above or wholly below the card. The space beside it does not count,
    // not even the 60 px left of the second card.
    expect(box.y + box.height <= card.y || box.y >= card.y + card.height).toBe(true)
  }
})

it('a card in a corner, which hides no face, leaves people as large as they are', () => {
  const card = { x: 290, y: 0, width: 88, height: 40 }
  expect(draw({}, { ...PHONE, cards: [card] }).tiles).toEqual(draw({}, PHONE).tiles)
})

describe('the pictures that are asked for', () => {
  const wishes = (stage: ReturnType<typeof draw>, scrolledPx = 0) =>
    listVisibleVideos({
      ...stage,
      inView: tilesInView(stage, DESK.size, scrolledPx),
      neighbors: stage.pages?.neighbors ?? [],
      warmMax: 4,
      pinnedId: null,
    })

  it('are those of the page and the speaker; the next page is kept warm first', () => {
    const stage = draw({ participants: people(12), activeSpeakerId: '11' }, { ...DESK, page: 1, pageSize: 3 })
    // Page 1 with three tiles holds 3, 4 and 5. The neighbors are 6, 7, 8 and then 0, 1, 2, of
    // which warmMax keeps four.
    expect(wishes(stage)).toMatchObject({
      uids: ['3', '4', '5', '11'],
      details: { highUids: ['11'], warmUids: ['6', '7', '8', '0'] },
    })
  })

  it('follow a long strip as it is scrolled', () => {
    const stage = draw({ participants: people(60), isScreenSharing: true })
    expect(wishes(stage).uids.length).toBeLessThan(10)
    // 1e6 px is far beyond the end of the strip, so the last person, 59, must be in view and
    // person 1 must not.
    expect(wishes(stage, 1e6).uids).toContain('59')
    expect(wishes(stage, 1e6).uids).not.toContain('1')
  })
})

it('turns the page for a swipe that is long and sideways, and resists at the ends', () => {
  const first = { page: 0, pageCount: 3 }
  const travels = [
    { dx: -60, dy: 0 },
    { dx: -40, dy: 0 },
    { dx: -60, dy: 50 },
    { dx: 200, dy: 0 },
  ]
  // Only the first travel turns the page. The second is too short, the third too steep, and the
  // fourth pulls towards a page before the first.
  expect(travels.map((travel) => pageAfterSwipe(travel, first))).toEqual([1, 0, 0, 0])
  // On a width of 400, a pull of 100 towards the missing page moves only 15, and one of 100
  // towards the next page follows fully. One of 900 stops at 340.
  expect([100, -100, -900].map((dx) => dragOffset(dx, first, 400))).toEqual([15, -100, -340])
})
