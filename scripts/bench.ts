/*
 * Runs the chosen measurements one after another, prints a table for each, and at the end repeats
 * the figures that miss their limits. Names on the command line pick entries of the map; without
 * names, every entry runs. Two lists fill up along the way: figures that miss, and measurements
 * that threw. Only the second sets exit code 1, so a missed limit shows in the printed text alone.
 */
import { parseArgs } from 'node:util'
import { type Figure, misses, tableOf } from './bench/figures'

/**
 * Prints measurements with their limits. `npm run bench -- room pages` runs only these two. Each
 * area adds one line here.
 */
const MEASUREMENTS: Record<string, () => Promise<Figure[]>> = {
  // The import sits inside the function, so a run of `room` loads none of the other modules. An
  // import that fails rejects within the `try` below and counts against this one measurement.
  desktop: async () => (await import('../desktop/measureStart')).measureStart(),
  store: async () => (await import('../local-platform/ground/storage/measureStore')).measureStore(),
  room: async () => (await import('../local-platform/live/measureRoom')).measureRoom(),
  media: async () => (await import('./bench/measureMedia')).measureMedia(),
  stage: async () => (await import('./bench/measureStage')).measureStage(),
  captions: async () => (await import('./bench/measureCaptions')).measureCaptions(),
  modules: async () => (await import('./bench/measureModules')).measureModules(),
  chat: async () => (await import('./bench/measureChat')).measureChat(),
  content: async () => (await import('./bench/measureContent')).measureContent(),
  timer: async () => (await import('./bench/measureTimer')).measureTimer(),
  press: async () => (await import('./bench/measurePress')).measurePress(),
  cards: async () => (await import('./bench/measureLiveCards')).measureLiveCards(),
  partners: async () => (await import('./bench/measurePartnerPages')).measurePartnerPages(),
  console: async () => (await import('./bench/measureConsole')).measureConsole(),
  settings: async () => (await import('./bench/measureSettings')).measureSettings(),
  prejoin: async () => (await import('./bench/measurePrejoin')).measurePrejoin(),
  phone: async () => (await import('./bench/measurePhoneApp')).measurePhoneApp(),
  studio: async () => (await import('./bench/measureStudio')).measureStudio(),
  registration: async () => (await import('./bench/measureRegistration')).measureRegistration(),
  registrants: async () => (await import('./bench/measureRegistrants')).measureRegistrants(),
  orders: async () => (await import('./bench/measureOrders')).measureOrders(),
  audience: async () => (await import('../local-platform/live/audience/measureAudience')).measureAudience(),
  auction: async () => (await import('../local-platform/commerce/auctions/measureAuction')).measureAuction(),
  ledger: async () => (await import('../local-platform/partners/ledger/measureLedger')).measureLedger(),
  batch: async () =>
    (await import('../local-platform/contracts/sending/measureBatchSend')).measureBatchSend(),
  viewer: async () => (await import('./bench/measureViewer')).measureViewer(),
  whiteboard: async () => (await import('./bench/measureWhiteboard')).measureWhiteboard(),
  recordings: async () => (await import('./bench/measureRecordings')).measureRecordings(),
  clips: async () => (await import('./bench/measureClips')).measureClips(),
  signing: async () => (await import('./bench/measureSigning')).measureSigning(),
  staff: async () => (await import('./bench/measureStaff')).measureStaff(),
  notes: async () => (await import('./bench/measureMeetingNotes')).measureMeetingNotes(),
  pages: async () => (await import('./bench/measurePages')).measurePages(),
}

/**
 * `parseArgs` is strict by default: an option such as `--fast` throws here, before anything is
 * measured.
 */
const wanted = parseArgs({ allowPositionals: true }).positionals
/**
 * `Object.hasOwn` also turns down inherited names such as `toString`, which `in` would accept.
 */
const unknown = wanted.find((name) => !Object.hasOwn(MEASUREMENTS, name))
if (unknown) {
  console.error(`Nothing is measured as "${unknown}". There are: ${Object.keys(MEASUREMENTS).join(', ')}.`)
  process.exit(1)
}

const missed: Figure[] = []
const failed: string[] = []
const startedAt = performance.now()
// The map sets the order, not the command line: `pages room` runs `room` first, and a name given
// twice runs once. Each is awaited before the next starts, so they don't compete for the machine.
for (const [name, measure] of Object.entries(MEASUREMENTS)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue
  const beganAt = performance.now()
  try {
    const figures = await measure()
    missed.push(...figures.filter(misses))
    // The seconds include loading the module, not just measuring.
    console.log(`\n${name}, ${Math.round((performance.now() - beganAt) / 1000)} s\n${tableOf(figures)}`)
  } catch (error) {
    // The other measurements still run.
    failed.push(name)
    console.error(`\n${name} could not be measured:`, error)
  }
}
const minutes = ((performance.now() - startedAt) / 60_000).toFixed(1)
console.log(
  `\nAfter ${minutes} minutes, ${missed.length === 0 ? 'nothing misses its aim.' : 'these miss their aim:'}`,
)
if (missed.length > 0) console.log(tableOf(missed))
// The summary above covers only measurements that finished, so the others are named here. Setting
// `exitCode` instead of calling `process.exit` lets pending output be written first.
if (failed.length > 0) {
  console.error(`Not measured: ${failed.join(', ')}.`)
  process.exitCode = 1
}
