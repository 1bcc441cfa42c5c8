/*
 * Renders each built-in trigger sound and pipes it to the encoder, which writes an MP3 file named
 * after the sound's id. The id selects a player, which adds strikes, noise and brass notes to an
 * empty `Sound` of the listed duration; `finish` then adds the echo and evens out the loudness.
 * Calls that draw on `chance` share one number sequence, so reordering them changes the result.
 */
import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { BUILT_IN_TRIGGER_SOUNDS } from '../../src/lib/studio/soundLibrary'
import { Sound, type Overtone } from './Sound'

/**
 * Creates the built-in sound effects and overwrites their files: `node --import tsx
 * scripts/sounds/makeSounds.ts`. It needs the encoder "lame" on the PATH.
 */

const FOLDER = fileURLToPath(new URL('../../public/sounds/', import.meta.url))

/** A small bell. Its overtones are between the notes of the scale and fade first. */
const BELL: Overtone[] = [
  { ratio: 1, level: 1, fadeS: 0.5 },
  { ratio: 2.01, level: 0.5, fadeS: 0.32 },
  { ratio: 2.76, level: 0.4, fadeS: 0.2 },
  { ratio: 5.4, level: 0.2, fadeS: 0.07 },
]
/**
 * Its overtones lie one and two octaves above the note, so they blend with it.
 */
const CHIME: Overtone[] = [
  { ratio: 1, level: 1, fadeS: 0.22 },
  { ratio: 2, level: 0.25, fadeS: 0.14 },
  { ratio: 4, level: 0.12, fadeS: 0.05 },
]
/**
 * The main tone is down to about 5% after 0.15 s, which makes a thud and not a note.
 */
const DRUM: Overtone[] = [
  { ratio: 1, level: 1, fadeS: 0.05 },
  { ratio: 1.59, level: 0.5, fadeS: 0.03 },
]

/**
 * The last coin falls between 0.96 and 1 s. Whatever lies beyond the sound's duration is cut off.
 */
function ringCashRegister(sound: Sound) {
  for (const [at, level] of [
    [0, 0.5],
    [0.09, 0.7],
  ] as const) {
    sound.strike(at, { hz: 130, overtones: DRUM, level: level * 0.8 })
    sound.hiss(at, { fadeS: 0.012, level, fromHz: 2_500 })
  }
  sound.strike(0.17, { hz: 2_093, overtones: BELL, level: 0.5 })
  sound.strike(0.23, { hz: 2_637, overtones: BELL, level: 0.4 })
  // Coins fall into the drawer.
  for (let coin = 0; coin < 9; coin++)
    sound.strike(0.4 + coin * 0.07 + sound.chance() * 0.04, {
      hz: 4_200 + sound.chance() * 2_400,
      overtones: CHIME,
      level: 0.1 * (1 - coin / 12),
    })
}

function rollDrums(sound: Sound) {
  const rollS = 3.1
  // The gaps vary from 0.04 to 0.046 s, so the roll doesn't turn into an even buzz.
  for (let at = 0, hit = 0; at < rollS; at += 0.04 + sound.chance() * 0.006, hit++) {
    // Halfway, the swell gives 0.25 + 0.5 * 0.25 = 0.375. Every second hit is weaker, here 0.3,
    // and chance moves that to between 0.27 and 0.33.
    const level = (0.25 + 0.5 * (at / rollS) ** 2) * (hit % 2 ? 0.8 : 1) * (0.9 + sound.chance() * 0.2)
    sound.strike(at, { hz: 190, overtones: DRUM, level: level * 0.6 })
    sound.hiss(at, { fadeS: 0.035, level, fromHz: 1_400 })
  }
  sound.strike(rollS + 0.08, { hz: 62, overtones: [{ ratio: 1, level: 1, fadeS: 0.16 }], level: 1 })
  sound.hiss(rollS + 0.08, { fadeS: 0.24, level: 0.6, fromHz: 4_000 })
}

function playFanfare(sound: Sound) {
  const [c5, e5, g5, c6] = [523.25, 659.25, 783.99, 1_046.5] as const
  for (const at of [0, 0.15, 0.3]) for (const hz of [c5, g5]) sound.blow(at, { hz, lastsS: 0.11, level: 0.3 })
  for (const hz of [c5 / 2, c5, e5, g5, c6]) sound.blow(0.47, { hz, lastsS: 1.3, level: 0.24 })
  // Doubling a frequency raises it by an octave, so the bells climb from `c6` to `g5 * 4`, the
  // last one at 1 s.
  for (const [step, hz] of [c6, e5 * 2, g5 * 2, c6 * 2, e5 * 4, g5 * 4].entries())
    sound.strike(0.55 + step * 0.09, { hz, overtones: BELL, level: 0.12 })
}

function chime(sound: Sound) {
  sound.strike(0, { hz: 880, overtones: CHIME, level: 0.6 })
  // The second note starts while the first still rings at about 55%.
  sound.strike(0.13, { hz: 1_318.5, overtones: CHIME, level: 0.7 })
}

const PLAYERS: Record<string, { play: (sound: Sound) => void; echo: number }> = {
  'cash-register': { play: ringCashRegister, echo: 0.15 },
  'drum-roll': { play: rollDrums, echo: 0.12 },
  celebration: { play: playFanfare, echo: 0.3 },
  notification: { play: chime, echo: 0.12 },
  swoosh: { play: (sound) => sound.sweep({ lowHz: 350, highHz: 3_800 }), echo: 0.1 },
}

for (const { id, duration } of BUILT_IN_TRIGGER_SOUNDS) {
  const player = PLAYERS[id]
  if (!player) throw new Error(`Nobody plays "${id}".`)
  const sound = new Sound(duration)
  player.play(sound)
  // Raw samples carry no header, so these options must match what `finish` writes.
  const raw = ['-r', '-s', `${Sound.RATE / 1_000}`, '--bitwidth', '16', '--signed', '--little-endian']
  const mp3 = ['-m', 'm', '-b', '96', '--quiet', '-', `${FOLDER}${id}.mp3`]
  execFileSync('lame', [...raw, ...mp3], { input: sound.finish(player.echo) })
}
