import { apiRequest } from '@/lib/api/apiRequest'

export const appLogsApi = {
  /** Notes that a page was opened. Nobody waits for it, so a failure is nobody's concern. */
  async logUserInApp(page: string): Promise<unknown> {
    try {
      return await apiRequest('POST', '/analytics/page-view', { page })
    } catch {
      return undefined
    }
  },
}
