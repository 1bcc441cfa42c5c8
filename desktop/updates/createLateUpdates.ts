import type { UpdateControls } from './UpdateControls'

/** Stands in for the updates until they are loaded, which is after the first window. */
export function createLateUpdates(): UpdateControls & { use: (updates: UpdateControls) => void } {
  let loaded: UpdateControls | null = null
  return {
    use: (updates) => {
      loaded = updates
    },
    getStatus: () => loaded?.getStatus() ?? { phase: 'idle' },
    checkForDesktopUpdates: async (options) => loaded?.checkForDesktopUpdates(options),
    installDownloadedUpdate: async () => loaded?.installDownloadedUpdate(),
  }
}
