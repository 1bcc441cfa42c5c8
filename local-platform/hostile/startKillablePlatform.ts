/*
 * Runs the platform in a forked process on a temporary data folder and learns its address from the
 * first message. After `kill`, `start` brings up a new process on the same folder and port, so
 * `origin` and `call` stay usable. `stop` also deletes the folder.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { callPlatform, PASSWORD, type TestPlatform } from '../startTestPlatform'

/** For tests: a platform in a process of its own, which can be ended without any warning. */
export async function startKillablePlatform() {
  const dataFolder = await mkdtemp(join(tmpdir(), 'halvo-killed-'))
  // Port 0 lets the system choose. Later starts read the chosen port back from here.
  let origin = 'http://127.0.0.1:0'
  let child: ChildProcess
  const start = async () => {
    const options = {
      dataFolder,
      port: Number(new URL(origin).port),
      controls: true,
      demoHost: { password: PASSWORD },
    }
    child = fork(join(import.meta.dirname, 'runPlatform.ts'), [JSON.stringify(options)], {
      execArgv: ['--import', 'tsx'],
    })
    origin = await new Promise<string>((resolve, reject) => {
      child.once('message', resolve)
      child.once('exit', () => reject(new Error('The platform did not start.')))
    })
  }
  const kill = async () => {
    // `kill` returns false for a process that has already ended, whose exit event would never
    // come.
    if (child.kill('SIGKILL')) await once(child, 'exit')
  }
  await start()
  const call: TestPlatform['call'] = (...request) => callPlatform(origin, ...request)
  return {
    origin,
    call,
    start,
    kill,
    async stop() {
      await kill()
      await rm(dataFolder, { recursive: true, force: true })
    },
  }
}
