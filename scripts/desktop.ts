/*
 * Runs the desktop shell against a local server that lives exactly as long as this script. The
 * server starts in a child process while the shell is built; once both are ready, the shell opens
 * in the Electron runtime, or over Chromium where that program is missing. When the shell ends,
 * the script exits and its exit handlers end the children.
 */
import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { buildShell } from '../desktop/buildShell'
import { openInChromium } from '../desktop/stand-in/openInChromium'
import { needChromium } from './findChromium'
import { dataFolder } from './folders'

/** Builds the web application, starts the local platform and opens the desktop shell on it. */
const origin = `http://127.0.0.1:${process.env.PORT || 3000}`
const shellFolder = resolve('desktop/dist')
const runtimeFolder = resolve('node_modules/electron')

// Must come before the server starts: later, `untilReady` would take the other program's answer
// for that of our own server.
if (await isServed()) {
  console.error(
    `\nSomething runs at ${origin} already. End it, or name another port: PORT=3001 npm run desktop\n`,
  )
  process.exit(1)
}
const server = spawn(process.execPath, ['--import', 'tsx', 'scripts/start.ts', ...process.argv.slice(2)], {
  stdio: 'inherit',
})
process.once('exit', () => server.kill())
// A signal's default action ends Node.js without an `exit` event, so the handlers that kill the
// children would not run.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => process.exit(0))

await Promise.all([untilReady(server), buildShell(shellFolder)])
const program = findRuntime()
if (program) await runShell(program)
else await runStandIn()
// The server is still running and would keep this process alive.
process.exit(0)

function isServed(): Promise<boolean> {
  return fetch(`${origin}/health`).then(
    ({ ok }) => ok,
    () => false,
  )
}

/**
 * Asks every 200 ms. A server that ends before it answers counts as a failure, even with exit code
 * 0, which becomes 1.
 */
async function untilReady(child: ChildProcess): Promise<void> {
  for (;;) {
    // The process has already printed the reason.
    if (child.exitCode !== null) process.exit(child.exitCode || 1)
    if (await isServed()) return
    await new Promise((next) => setTimeout(next, 200))
  }
}

/** The runtime's program comes at the first start, not with the packages. Null where it can't be had. */
function findRuntime(): string | null {
  // The installer's status is not read; the files it leaves decide whether there is a program.
  spawnSync(process.execPath, [join(runtimeFolder, 'install.js')], { stdio: 'ignore' })
  const pathFile = join(runtimeFolder, 'path.txt')
  const program = existsSync(pathFile) ? join(runtimeFolder, 'dist', readFileSync(pathFile, 'utf8')) : null
  return program && existsSync(program) ? program : null
}

function runShell(program: string): Promise<void> {
  const env = { ...process.env, HALVO_DESKTOP_DEV_URL: origin }
  const shell = spawn(program, [resolve('desktop')], { stdio: 'inherit', env })
  process.once('exit', () => shell.kill())
  return new Promise((done) => shell.once('exit', () => done()))
}

function runStandIn(): Promise<void> {
  console.log('The desktop runtime could not be loaded here, so the shell runs over Chromium instead.')
  const isLinux = process.platform === 'linux'
  return openInChromium({
    executablePath: needChromium(),
    dataFolder: join(dataFolder(), 'desktop'),
    folder: shellFolder,
    origin,
    hasDisplay: !isLinux || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY),
  })
}
