import { join, relative } from 'node:path'
import { parseArgs } from 'node:util'
import { HUMAN_CHECK_MOODS, type HumanCheckMood, isHumanCheckMood } from './accounts/human-check/moods'
import { type DemoHost, isSeedKind } from './demoHost'
import { commandWith } from './givenCommand'
import { StartProblem } from './ground/storage/database'
import { readOwnSettings } from './readOwnSettings'
import { type LocalPlatform, type LocalPlatformOptions, startLocalPlatform } from './startLocalPlatform'

const OPTIONS = {
  fresh: { type: 'boolean' },
  sample: { type: 'boolean' },
  seed: { type: 'string' },
  staff: { type: 'string' },
} as const

type Places = Pick<LocalPlatformOptions, 'dataFolder' | 'distFolder' | 'pages'>

/** Starts the platform with the settings of the environment, and says where it is. */
export async function runFromCommandLine(places: Places) {
  const { env } = process
  const { fresh, kind, staff } = readOptions()
  // The sample workspace lies beside the user's own, so that neither start touches the other's records.
  const isSample = kind === 'sample'
  const dataFolder = isSample && !env.HALVO_DATA ? `${places.dataFolder}-sample` : places.dataFolder
  const platform = await startLocalPlatform({
    ...places,
    dataFolder,
    port: readPort(),
    controls: env.HALVO_LOCAL_CONTROLS === '1',
    demoHost: { email: env.HALVO_DEMO_EMAIL, password: env.HALVO_DEMO_PASSWORD },
    settings: readOwnSettings(),
    humanCheck: readHumanCheck(env.HALVO_HUMAN_CHECK),
    hasLocalWebhooks: env.HALVO_LOCAL_WEBHOOKS === '1',
    fresh,
    seed: kind,
    staffEmail: staff,
    onMessage: (line) => console.log(line),
  })
  // Handlers and timers catch their own failures. An error that still gets here must not end all
  // meetings. When the output is closed, an error of writing must not be logged: that would write
  // again, without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
  process.on('uncaughtException', (error) => console.error('The platform goes on after a failure:', error))
  const stop = () => void platform.close().finally(() => process.exit(0))
  process.once('SIGINT', stop)
  process.once('SIGTERM', stop)
  console.log(describeStart(platform, { dataFolder, isSample }))
}

/** Ends with a sentence for the person at the keyboard; a fault of the program keeps its trace. */
export function explainAndExit(error: unknown): never {
  console.error(error instanceof StartProblem ? `\n${error.message}\n` : error)
  process.exit(1)
}

function readOptions() {
  try {
    const { seed, sample, ...others } = parseArgs({ options: OPTIONS }).values
    const kind = sample ? 'sample' : (seed ?? 'demo')
    if (isSeedKind(kind)) return { ...others, kind }
  } catch {
    // `WORDS` below explains the options.
  }
  throw new StartProblem(WORDS)
}

const WORDS = `npm start -- takes these words:
  --sample         a workspace with weeks behind it, to look around in
  --fresh          begins anew and forgets all records
  --staff EMAIL    makes that account a super admin of the platform
  --seed checks    records in odd states, for tests`

/** The port that the environment names. */
export function readPort(text = process.env.PORT): number {
  const port = Number(text || 3000)
  if (Number.isInteger(port) && port >= 0 && port < 65_536) return port
  throw new StartProblem(`PORT must be a number below 65536, not "${text}".`)
}

/** Everybody passes the human check unless the environment sets another mood. */
function readHumanCheck(mood = 'pass'): HumanCheckMood {
  if (isHumanCheckMood(mood)) return mood
  throw new StartProblem(`HALVO_HUMAN_CHECK is one of: ${HUMAN_CHECK_MOODS.join(', ')}.`)
}

interface Start {
  dataFolder: string
  isSample: boolean
}

const SAMPLE_STAYS_FRESH_MS = 7 * 86_400_000

/** What a newcomer needs for a first meeting. */
function describeStart({ origin, demoHost }: LocalPlatform, { dataFolder, isSample }: Start): string {
  const outbox = relative('', join(dataFolder, 'outbox'))
  const lines = [`Halvo Studio is ready at ${origin}`, '']
  if (!demoHost)
    lines.push('Its first account was deleted. Sign in with another one, or begin anew with --fresh.')
  else {
    const guestLink = demoHost.roomPath && `${origin}/${demoHost.roomPath}`
    lines.push(`  Sign in as       ${demoHost.email}`)
    lines.push(`  Password         ${describePassword(demoHost)}`)
    if (guestLink) lines.push(`  Guests come by   ${guestLink}`)
    lines.push('', isSample ? SAMPLE_NEXT : FIRST_NEXT)
    if (isSample && demoHost.ageMs > SAMPLE_STAYS_FRESH_MS)
      lines.push('The sample data has grown old: npm start -- --sample --fresh makes it anew.')
  }
  lines.push('', `Mails and text messages stay on this machine, in ${outbox}. Ctrl+C ends the server.`)
  return `\n${lines.join('\n')}\n`
}

const FIRST_NEXT =
  'Next: sign in and open the guests’ link, which makes you the host. Then open it in a private window as your first guest.'
const SAMPLE_NEXT = 'Next: sign in and look around. This is a small pottery school with ten weeks behind it.'

function describePassword({ newPassword, hasOtherPassword }: DemoHost): string {
  if (newPassword) return `${newPassword}   (write it down: it is shown only now)`
  if (process.env.HALVO_DEMO_PASSWORD && !hasOtherPassword) return 'the one in HALVO_DEMO_PASSWORD'
  return `as before (forgotten? ${commandWith({ HALVO_DEMO_PASSWORD: 'a new one' })})`
}
