import { EventEmitter } from 'node:events'

/** An updater whose feed, download and installer are controlled by a test. */
export class TestUpdater extends EventEmitter {
  autoDownload = true
  autoInstallOnAppQuit = false
  allowPrerelease = true
  logger: unknown = null
  /** The version that the feed offers; null when there is nothing new. */
  offered: string | null = null
  checks = 0
  downloads = 0
  installs: boolean[][] = []
  /** Runs while the feed is being checked. */
  whileChecking = async () => {}

  async checkForUpdates() {
    this.checks += 1
    this.emit('checking-for-update')
    await this.whileChecking()
    const updateInfo = { version: this.offered ?? '1.0.0' }
    const isUpdateAvailable = this.offered !== null
    this.emit(isUpdateAvailable ? 'update-available' : 'update-not-available', updateInfo)
    return { isUpdateAvailable, updateInfo }
  }

  async downloadUpdate() {
    this.downloads += 1
    return []
  }

  /** The download has arrived. */
  finishDownload(): void {
    this.emit('update-downloaded', { version: this.offered ?? undefined })
  }

  quitAndInstall(...choices: boolean[]): void {
    this.installs.push(choices)
  }
}
