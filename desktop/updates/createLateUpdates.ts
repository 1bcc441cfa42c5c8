import type { UpdateControls } from './UpdateControls'

/** Replaces the updates until they are loaded, which happens after the first window. */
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
