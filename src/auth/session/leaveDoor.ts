import { wait } from '@/lib/async/wait'
import { createPageUrl } from '@/lib/links/pageUrl'
import { sanitizeReturnPath } from '@/lib/links/returnPath'

/** How long a form stays busy while the next page loads. After that, the person has stopped it. */
const LEAVING_MS = 5_000

/**
 * Leaves a door with a full load, so that the application starts with the new session. The first path of this site
 * wins; without one it is the dashboard. Addresses come from links and answers, so none is taken unchecked.
 */
export async function leaveDoor(...paths: readonly unknown[]): Promise<void> {
  window.location.assign(paths.map(sanitizeReturnPath).find(Boolean) ?? createPageUrl('Dashboard'))
  await wait(LEAVING_MS)
}
