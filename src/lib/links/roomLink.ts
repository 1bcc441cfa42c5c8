import { isUnjoinableSegment } from '@protocol/addressBook'
import { text } from '../language/translate'
import { getApiEnvironment, getEnvironmentForHost } from './environments'
import { isSameOriginUrl } from './isSameOriginUrl'
import { parseUrl } from './parseUrl'
import { sanitizeReturnPath } from './returnPath'

/** Where a pasted room link leads inside this app, or the sentence that says why it leads nowhere. */
export type RoomLink = { path: string; error: null } | { path: null; error: string }

const PLACEHOLDER_ORIGIN = 'https://room-link.invalid'

const ERRORS = {
  missing: text('Enter a room link or code.'),
  invalid: text('That link is not valid.'),
  insecure: text('Only secure https:// links are supported.'),
  foreign: text('That link is not an Halvo Studio room link.'),
  otherEnvironment: text('That link is for a different Halvo environment than the one you are using.'),
  notARoom: text('That is not a joinable room link.'),
} as const

type Reading = URL | keyof typeof ERRORS

function readLink(link: string): Reading {
  const url = parseUrl(link)
  if (!url) return 'invalid'
  if (isSameOriginUrl(url)) return url
  if (url.protocol !== 'https:') return 'insecure'
  const environment = getEnvironmentForHost(url.hostname)
  if (!environment) return 'foreign'
  return environment === getApiEnvironment() ? url : 'otherEnvironment'
}

function readCode(code: string): Reading {
  const url = parseUrl(code, PLACEHOLDER_ORIGIN)
  if (!url) return 'invalid'
  return url.origin === PLACEHOLDER_ORIGIN ? url : 'insecure'
}

/** Links are printed and read out without their "https://": "app.halvo.example/my-room". */
function completeAddress(link: string): string {
  const [host = '', ...path] = link.split('/')
  if (path.length === 0 || !host.includes('.')) return link
  return `${host === window.location.host ? window.location.protocol : 'https:'}//${link}`
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

function pathInApp(url: URL): { path: string } | keyof typeof ERRORS {
  const pathname = url.pathname.replace(/(?<!\/)\/+$/, '')
  if (!pathname) return 'missing'
  if (isUnjoinableSegment(decode(pathname.split('/')[1] ?? ''))) return 'notARoom'
  const path = sanitizeReturnPath(pathname + url.search + url.hash)
  return path ? { path } : 'invalid'
}

/** Reads what a visitor pasted as a room link or typed as a room code. */
export function validateRoomLink(input: unknown): RoomLink {
  const refuse = (reason: keyof typeof ERRORS): RoomLink => ({ path: null, error: ERRORS[reason] })
  const link = typeof input === 'string' ? input.trim() : ''
  if (!link) return refuse('missing')
  if (/^javascript:/i.test(link) || /\s/.test(link)) return refuse('invalid')
  const address = completeAddress(link)
  const url = /^(?:https?:)?\/\//i.test(address) ? readLink(address) : readCode(address)
  if (typeof url === 'string') return refuse(url)
  const result = pathInApp(url)
  return typeof result === 'string' ? refuse(result) : { path: result.path, error: null }
}
