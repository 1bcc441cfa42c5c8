/** The program of the process that `startKillablePlatform` starts. */
import { type LocalPlatformOptions, startLocalPlatform } from '../startLocalPlatform'

const { origin } = await startLocalPlatform(JSON.parse(process.argv[2] ?? '') as LocalPlatformOptions)
process.send?.(origin)
process.on('disconnect', () => process.exit())
