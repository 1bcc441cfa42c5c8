import { join, resolve } from 'node:path'

const USUAL_PORT = '3000'
const port = process.env.PORT || USUAL_PORT

/** A folder for builds, screenshots and other results. Each port has its own, so runs never empty each other's. */
export const scratchFolder = (name: string): string => resolve(join('.tmp', port, name))

/** The build that `npm start` serves. */
export const distFolder = (): string =>
  resolve(process.env.HALVO_DIST || (port === USUAL_PORT ? 'dist' : scratchFolder('dist')))

/** The build that browser tests drive. */
export const testBuildFolder = (): string => resolve(process.env.HALVO_DIST || scratchFolder('test-build'))

/** Records and files of the local platform. */
export const dataFolder = (): string =>
  resolve(process.env.HALVO_DATA || (port === USUAL_PORT ? '.local-platform' : `.local-platform-${port}`))
