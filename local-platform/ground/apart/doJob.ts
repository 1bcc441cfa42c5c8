/** The program of the process that `runApart` starts: it does one job, and is then ended. */
import { register } from 'node:module'
import { BadFile } from './BadFile'
import { IS_LOADED, type Job, type JobOutcome } from './runApart'

register('./loadLibrariesUnchanged.mjs', import.meta.url)

async function doJob({ module, name, values }: Job): Promise<JobOutcome> {
  try {
    const exported = (await import(module)) as Record<string, (...values: unknown[]) => unknown>
    const work = exported[name]
    process.send?.(IS_LOADED)
    return work ? { result: await work(...values) } : { failure: `${module} does not export "${name}".` }
  } catch (error) {
    const failure = error instanceof Error ? error.message : String(error)
    return { failure, isBadFile: error instanceof BadFile }
  }
}

process.on('message', (job: Job) => void doJob(job).then((outcome) => process.send?.(outcome)))
// The platform has ended.
process.on('disconnect', () => process.exit())
