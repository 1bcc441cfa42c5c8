/*
 * Holds the script of the sample video: who is in each scene, what the two slides show and what is
 * said. Nothing here stores a time. Each spoken line takes one slot of LINE_MS, a scene lasts as
 * long as its lines, and its start follows from its place among the scenes. The transcript is
 * worked out from the same slots, so text, length and start stay in step as long as the scenes are
 * equally long.
 */
import type { SpokenLine } from '../workspace/recordings/recordingRecords'
import type { Pot } from './pots'

/**
 * The scenes of the only sample video. Each recording of the sample workspace shows one of them.
 */

export const LINE_MS = 5_000

/**
 * A closed list, so a misspelt name in a scene fails to compile. A new speaker has to be added
 * here first.
 */
type Speaker = 'June Ashby' | 'Theo Marsh' | 'Lucía Romero' | 'Owen Pryce'

/**
 * The pots are keys of POTS and are drawn from its outlines. The same one may appear twice, as in
 * the second slide of the bowl scene.
 */
interface Slide {
  title: string
  points: readonly string[]
  pots: readonly Pot[]
}

/**
 * The types don't tie the speakers of the lines to the people of the scene. Whoever adds a line
 * has to see that its speaker is listed there too.
 */
export interface Scene {
  people: readonly Speaker[]
  /** Each slide is shown for half of the scene. */
  slides: readonly [Slide, Slide]
  /**
   * The order is the timing: the line at index 2 runs from 10,000 to 14,700 ms, which leaves a gap
   * of 300 ms before the next.
   */
  said: readonly (readonly [Speaker, string])[]
}

/**
 * The order of the keys is the order in the video: glazes starts at 0 s, bowl at 30, planning at
 * 60 and packing at 90. A scene put in between moves all later ones, and the video has to match.
 * The satisfies clause checks each scene against Scene while the literal types remain, so that the
 * keys can serve as SceneName.
 */
export const SCENES = {
  glazes: {
    people: ['June Ashby', 'Theo Marsh'],
    slides: [
      {
        title: 'Why glazes run',
        points: ['Too thick', 'Too hot', 'Too long'],
        pots: ['vase', 'bottle'],
      },
      {
        title: 'Three thin coats',
        points: ['Weigh the bucket', 'Wait between coats', 'A cone on every shelf'],
        pots: ['bowl', 'mug'],
      },
    ],
    said: [
      ['June Ashby', 'This evening in half a minute: why glazes run, and how to keep them on the pot.'],
      [
        'June Ashby',
        'Most glazes run because they are too thick: three thin coats hold better than one thick coat.',
      ],
      ['Theo Marsh', 'The kiln matters as much. Ten degrees too many turn a satin glaze into a puddle.'],
      ['June Ashby', 'That is why we decided to put a cone on every shelf of the kiln.'],
      ['Theo Marsh', 'Does anybody fire in an electric kiln at home?'],
      ['June Ashby', 'I will send everybody the recipe sheet tomorrow. Thank you for coming!'],
    ],
  },
  bowl: {
    people: ['Lucía Romero', 'June Ashby'],
    slides: [
      {
        title: 'Your first bowl',
        points: ['500 g of soft clay', 'Wet hands, dry wheel', 'Elbows on your knees'],
        pots: ['bowl'],
      },
      {
        title: 'Open, then lift',
        points: ['Thumbs to the middle', 'A floor of one finger', 'Three slow pulls'],
        pots: ['bowl', 'bowl'],
      },
    ],
    said: [
      ['Lucía Romero', 'Sit close to the wheel and rest your elbows on your knees. The wheel does the work.'],
      ['Lucía Romero', 'Centre the clay first. A bowl that starts off centre never gets there later.'],
      ['June Ashby', 'If the clay pulls at your fingers, add water to your hands and not to the wheel.'],
      ['Lucía Romero', 'Now open the clay with both thumbs and leave a floor as thick as one finger.'],
      ['June Ashby', 'How do we know how thick the floor is?'],
      ['Lucía Romero', 'I will show you with a needle. Next week we trim the feet, so keep your bowls damp.'],
    ],
  },
  planning: {
    people: ['June Ashby', 'Theo Marsh', 'Lucía Romero', 'Owen Pryce'],
    slides: [
      {
        title: 'The next kiln opening',
        points: ['Sixty pots', 'Live from the yard', 'Ten go to auction'],
        pots: ['vase', 'mug', 'bottle'],
      },
      {
        title: 'Who does what',
        points: ['Theo: firing plan', 'Lucía: the live stream', 'Owen: boxes and labels'],
        pots: ['bottle', 'bowl'],
      },
    ],
    said: [
      ['June Ashby', 'This is about the next kiln opening: what we show, what we sell, and who does what.'],
      ['Theo Marsh', 'The kiln holds sixty pots. I will have the firing plan ready by Wednesday.'],
      ['Lucía Romero', 'Last time most people came for the first ten minutes of the live stream.'],
      ['June Ashby', 'Then we agreed to open the kiln at once and talk about the pots afterwards.'],
      ['Owen Pryce', 'Do we have enough boxes for sixty pots?'],
      ['Owen Pryce', 'I will order forty more boxes today, so that everything ships the next week.'],
    ],
  },
  packing: {
    people: ['Owen Pryce', 'June Ashby'],
    slides: [
      {
        title: 'Clay Talk: pots that arrive',
        points: ['One pot, one box', 'Paper, not peanuts', 'Shake it once'],
        pots: ['mug', 'vase'],
      },
      {
        title: 'What broke, and why',
        points: ['Handles first', 'Lids that travel inside', 'Two of three hundred'],
        pots: ['mug', 'mug'],
      },
    ],
    said: [
      ['June Ashby', 'Owen has packed three hundred pots this year. Two of them broke.'],
      ['Owen Pryce', 'Both were mugs, and both broke at the handle, because the box was too large.'],
      ['June Ashby', 'So what does a good box look like?'],
      [
        'Owen Pryce',
        'One pot, one box, and paper all around. If it rattles when you shake it, pack it again.',
      ],
      ['Owen Pryce', 'Lids never travel on their pots. They travel inside, wrapped in paper of their own.'],
      ['June Ashby', 'I will put the box sizes into the notes of this episode.'],
    ],
  },
} as const satisfies Record<string, Scene>

/**
 * Comes from the keys, so a new scene can be asked for by name without a second list to maintain.
 */
export type SceneName = keyof typeof SCENES

/**
 * Measured on one scene and used for all: 6 lines × 5,000 ms / 1000 = 30 seconds. This holds
 * because each scene has six lines. With a seventh, a scene would run to 35 seconds and overlap
 * the start of the next one.
 */
export const SCENE_SECONDS = (SCENES.glazes.said.length * LINE_MS) / 1000

/** Where a scene begins in the video. */
export const startOf = (name: SceneName): number => Object.keys(SCENES).indexOf(name) * SCENE_SECONDS

/** The transcript of a scene. */
export const linesOf = (name: SceneName): SpokenLine[] =>
  SCENES[name].said.map(([speakerName, text], index) => ({
    speakerName,
    text,
    startMs: index * LINE_MS,
    endMs: (index + 1) * LINE_MS - 300,
  }))
