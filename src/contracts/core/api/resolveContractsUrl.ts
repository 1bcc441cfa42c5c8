import { API_BASE_URL } from '@/lib/settings/appParams'
import { contractsUnavailableError } from '../client/errors'

/** Where an API object sends its requests. */
export interface ContractsConnection {
  fetchImpl?: (address: string, init: RequestInit) => Promise<Response>
  /** Ends in "/api". */
  apiBase?: string
}

/** The rooms of the account and who is in one: all that sending asks outside the contracts service. */
export const ROSTER_PATH =
  /^\/api\/(rooms\?page=[1-9]\d*&limit=100&includeCopyLinkTemplate=false|agora\/meeting-state\/[\w:-]{1,128})$/

/** Anything by which a path could leave its folder, or hide its end. */
const ESCAPE = /[#\\]|\/\.{1,2}([/?]|$)|%(2e|2f|5c)/i

/** The address of a path that begins with "/api"; a path outside the contracts service is refused. */
export function resolveContractsUrl(path: string, apiBase = API_BASE_URL): string {
  const isKnown = path.startsWith('/api/contracts-v1/') || ROSTER_PATH.test(path)
  if (!isKnown || ESCAPE.test(path)) throw contractsUnavailableError()
  return apiBase.replace(/\/$/, '') + path.slice('/api'.length)
}
