import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { type BuildSettings, mergeSettings } from '@protocol/buildSettings'
import { HUMAN_CHECK_MOODS, type HumanCheckMood, isHumanCheckMood } from './accounts/human-check/moods'
import { StartProblem } from './ground/storage/database'
import { type LocalPlatformOptions, startLocalPlatform } from './startLocalPlatform'

/** Starts the platform with the settings of the environment, and says where it is. */
export async function runFromCommandLine(
  places: Pick<LocalPlatformOptions, 'dataFolder' | 'distFolder' | 'pages'>,
) {
  const { env } = process
  const { values } = parseArgs({
    options: { fresh: { type: 'boolean' }, seed: { type: 'string' }, staff: { type: 'string' } },
  })
  if (values.seed !== undefined && values.seed !== 'checks') {
    throw new StartProblem('The only other seed is "checks": npm start -- --fresh --seed checks')
  }
  const platform = await startLocalPlatform({
    ...places,
    port: readPort(env.PORT),
    controls: env.HALVO_LOCAL_CONTROLS === '1',
    demoHost: { email: env.HALVO_DEMO_EMAIL, password: env.HALVO_DEMO_PASSWORD },
    settings: readSettings(env.HALVO_SETTINGS),
    humanCheck: readHumanCheck(env.HALVO_HUMAN_CHECK),
    fresh: values.fresh,
    seed: values.seed,
    staffEmail: values.staff,
    onMessage: (line) => console.log(line),
  })
  // Handlers and timers catch their own failures. What still slips through must not end everybody's meeting.
  // Once nobody reads the output, a failure to write it would be reported by writing again, without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
  process.on('uncaughtException', (error) => console.error('The platform goes on after a failure:', error))
  const stop = () => void platform.close().finally(() => process.exit(0))
  process.once('SIGINT', stop)
  process.once('SIGTERM', stop)
  console.log(describe(platform, places.dataFolder))
}

/** Ends with a sentence for the person at the keyboard; a fault of the program keeps its trace. */
export function explainAndExit(error: unknown): never {
  console.error(error instanceof StartProblem ? `\n${error.message}\n` : error)
  process.exit(1)
}

function readPort(text: string | undefined): number {
  const port = Number(text || 3000)
  if (Number.isInteger(port) && port >= 0 && port < 65_536) return port
  throw new StartProblem(`PORT must be a number below 65536, not "${text}".`)
}

/** People pass it unnoticed unless another mood is asked for. */
function readHumanCheck(mood = 'pass'): HumanCheckMood {
  if (isHumanCheckMood(mood)) return mood
  throw new StartProblem(`HALVO_HUMAN_CHECK is one of: ${HUMAN_CHECK_MOODS.join(', ')}.`)
}

/** Settings of the pages as a JSON record, so that one build can be tried with others. */
function readSettings(text: string | undefined): BuildSettings {
  try {
    return mergeSettings(JSON.parse(text || '{}'))
  } catch {
    throw new StartProblem(`HALVO_SETTINGS must be a JSON record such as {"STUDIO_SIGNUP_DISABLED":""}.`)
  }
}

function describe(
  { origin, demoHost }: Awaited<ReturnType<typeof startLocalPlatform>>,
  dataFolder: string,
): string {
  const lines = [
    `Halvo Studio runs at  ${origin}`,
    `A room to try         ${origin}/demo`,
    `Mails and texts       stay on this machine, as files in ${join(dataFolder, 'outbox')}`,
  ]
  if (!demoHost) return [...lines, 'The demo host was deleted; --fresh starts anew.'].join('\n')
  lines.push(`Demo host             ${demoHost.email}`)
  lines.push(`Password              ${describePassword(demoHost.newPassword)}`)
  return `\n${lines.join('\n')}\n`
}

function describePassword(newPassword: string | undefined): string {
  if (newPassword) return `${newPassword}   (shown this once)`
  if (process.env.HALVO_DEMO_PASSWORD) return 'the one in HALVO_DEMO_PASSWORD'
  return 'as before; HALVO_DEMO_PASSWORD=… npm start sets a new one'
}
