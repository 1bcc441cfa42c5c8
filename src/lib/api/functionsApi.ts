import { apiRequest } from '@/lib/api/apiRequest'

export const functionsApi = {
  /** Runs a function of the server by its name, for example "analytics.getWebinarStats". */
  invoke: <Answer = unknown>(functionName: string, payload: object = {}): Promise<Answer> =>
    apiRequest<Answer>('POST', `/functions/${encodeURIComponent(functionName)}`, payload),
}
