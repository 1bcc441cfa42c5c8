/*
 * Tests live translation between Hana, who hums a steady tone, and Gus, whose page measures what
 * comes out of its loudspeakers. `meetInTwoLanguages` brings both into the room and switches
 * captions, translation and voice on; `hears` then waits for the wanted mix of the two pitches.
 * Conditions that hold from the start, such as a platform switch or the phone app, are set before
 * that meeting begins.
 */
import { runInPhoneApp } from './support/phoneApp'
import { humAt, loudnessAt, probeSound } from './support/soundProbe'
import { expect, test } from './support/test'
import type { Person } from './support/verbs/withVerbs'

/**
 * The translated voice then lies at 600 * 1.3 = 780, so the two can be measured apart by
 * frequency.
 */
const HANA_HERTZ = 600
/** The local platform's female voice is the speaker's own voice, raised by this factor. */
const VOICE_HERTZ = HANA_HERTZ * 1.3

const flips = ({ page }: Person, name: string) => page.getByRole('switch', { name }).click()

/**
 * Looks for the client's script among the resources the page has fetched. The browser stops adding
 * to that list once its buffer is full, so `meetInTwoLanguages` enlarges it first.
 */
const hasLoadedClient = ({ page }: Person) =>
  page.evaluate(() =>
    performance.getEntriesByType('resource').some(({ name }) => /TranslationClient/.test(name)),
  )

/** Waits until Hana and her translated voice come out of somebody's loudspeakers like this. */
async function hears(
  { page }: Person,
  expected: { hana: 'loud' | 'soft' | 'unheard'; voice: 'loud' | 'not loud' },
) {
  // Turns levels into words that can be compared: 0.3 for Hana and 0.5 for the voice give `soft`
  // and `loud`. At 0.05 Hana is `unheard`, while a voice at 0.3 or at 0 is `not loud` either way.
  const listen = async () => {
    const [hana = 0, voice = 0] = await loudnessAt(page, [HANA_HERTZ, VOICE_HERTZ])
    const quiet = hana > 0.1 ? 'soft' : 'unheard'
    return {
      hana: hana > 0.45 ? 'loud' : quiet,
      voice: voice > 0.45 ? 'loud' : 'not loud',
    }
  }
  // Measures again without a pause and stops at the first match, so it does not prove that the mix
  // lasts.
  await expect.poll(listen, { intervals: [0], timeout: 15_000 }).toEqual(expected)
}

/** The host switches translation on and reads English; Gus reads and hears Spanish. */
async function meetInTwoLanguages(hana: Person, gus: Person) {
  await Promise.all([humAt(hana.page, HANA_HERTZ), probeSound(gus.page)])
  // Browsers keep 250 resource entries by default and drop later ones, which could hide the
  // client's script. An init script only affects pages opened after it was added, so this has to
  // come before `enters()`.
  await hana.page.addInitScript(() => performance.setResourceTimingBufferSize(5_000))
  await hana.enters()
  await gus.enters()
  await hana.presses('Captions')
  await hana.reads('Live translation for this meeting')
  // Her captions were switched on before the translation, his afterwards.
  await flips(hana, 'Turn live captions on')
  // Captions alone must not fetch the client; the same check turns true once translation is on.
  expect(await hasLoadedClient(hana)).toBe(false)
  await flips(hana, 'Turn live translation on for this meeting')
  await hana.reads('On. Everyone can pick their own language.')
  expect(await hasLoadedClient(hana)).toBe(true)
  await gus.turnsCaptionsOn('Spanish')
  await gus.presses('Captions')
  await flips(gus, 'Turn translated voice on')
}

test('two people speak, and one reads along in Spanish and hears the translated voice', async ({
  person,
  platform,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await meetInTwoLanguages(hana, gus)
  await hears(gus, { hana: 'soft', voice: 'loud' })

  // These lines come from live translation alone.
  await platform.fault({ on: 'POST /translate', status: 503 })
  await hana.speaks('Good morning, everyone.')
  await hana.reads('Good morning, everyone.')
  await gus.reads('Buenos días a todos.')
  await gus.speaks('Tengo una pregunta.', { language: 'es-ES' })
  // Both people read both lines in their own language, and the array leaves no room for a doubled
  // line.
  await expect(gus.captions()).toHaveText(['Buenos días a todos.', 'Tengo una pregunta.'])
  await expect(hana.captions()).toHaveText(['Good morning, everyone.', 'I have a question.'])

  await flips(hana, 'Turn live translation off for this meeting')
  await hears(gus, { hana: 'loud', voice: 'not loud' })
})

test("a voice that comes back through its speaker's microphone is paused", async ({ person, platform }) => {
  await platform.fault({ switch: 'translation.echo' })
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await meetInTwoLanguages(hana, gus)
  await expect(gus.button('Turn Voice back on')).toBeVisible({ timeout: 20_000 })
  // Only the voice falls silent here: Hana herself stays lowered and does not return to `loud`.
  await hears(gus, { hana: 'soft', voice: 'not loud' })
})

test('the legacy transport carries the voice on the room socket', async ({ person, platform }) => {
  await platform.fault({ switch: 'translation.legacy' })
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await meetInTwoLanguages(hana, gus)
  await hears(gus, { hana: 'soft', voice: 'loud' })
  await hana.speaks('Good morning, everyone.')
  await expect(gus.captions()).toHaveText(['Buenos días a todos.'])
})

test("beside the phone's voice engine the voice is heard, but not during a phone call", async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  const phone = await runInPhoneApp(gus.page, { engine: 'NativeVoice' })
  await meetInTwoLanguages(hana, gus)
  await hears(gus, { hana: 'soft', voice: 'loud' })
  await phone.hasCall(true)
  // The call silences Hana too, not just the voice. Both come back below without Gus pressing
  // anything.
  await hears(gus, { hana: 'unheard', voice: 'not loud' })
  await phone.hasCall(false)
  await hears(gus, { hana: 'soft', voice: 'loud' })
})
