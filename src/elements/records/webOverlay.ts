import { type AnyRecord, firstField, isRecord, numberOf, recordOf, textOf } from '@protocol/fields'
import { normalizeWebAddress } from '@/lib/forms/fieldChecks'
import { text } from '@/lib/language/text'
import { normalizePublicHttpsUrl } from '@/lib/links/publicHttpsUrl'

const WEB_OVERLAY_DEFAULTS = {
  name: '',
  url: '',
  mode: 'interactive' as 'interactive' | 'static',
  position: 'fullscreen',
  behavior: { allow_interaction: true, allow_scroll: true, show_header: true, refresh_seconds: 0 },
  placement: {
    position: 'fullscreen',
    width_percent: 86,
    height_percent: 72,
    margin: 4,
    x_offset: 0,
    y_offset: 0,
  },
  styling: {
    border_enabled: true,
    border_radius: 14,
    shadow: true,
    opacity: 1,
    backdrop_enabled: true,
    backdrop_strength: 55,
  },
}

/** The data of a web page on stage. */
export type WebOverlayPayload = typeof WEB_OVERLAY_DEFAULTS

/** The least and the most of each number. */
export const WEB_OVERLAY_RANGES = {
  refresh_seconds: [0, 86_400],
  width_percent: [30, 100],
  height_percent: [24, 100],
  margin: [0, 14],
  x_offset: [-20, 20],
  y_offset: [-20, 20],
  border_radius: [0, 36],
  opacity: [0.3, 1],
  backdrop_strength: [0, 85],
} as const

const camelCase = (name: string) => name.replaceAll(/_(.)/g, (_, letter: string) => letter.toUpperCase())

function readGroup<Group extends object>(defaults: Group, group: unknown): Group {
  const stored = recordOf(group)
  const fields = Object.entries(defaults).map(([name, fallback]: [string, unknown]) => {
    if (typeof fallback === 'string') return [name, fallback]
    if (typeof fallback === 'boolean') {
      const flag = stored[name] === undefined ? stored[camelCase(name)] : stored[name]
      return [name, flag === undefined ? fallback : !!flag]
    }
    const [least, most] = WEB_OVERLAY_RANGES[name as keyof typeof WEB_OVERLAY_RANGES]
    const value = numberOf(firstField(stored, name, camelCase(name)), fallback as number)
    return [name, Math.min(most, Math.max(least, value))]
  })
  return { ...stored, ...Object.fromEntries(fields) } as Group
}

/** Reads a web page from its element or its data: gaps are filled, numbers bounded, other fields pass. */
export function normalizeWebOverlayConfig(elementOrData: unknown): WebOverlayPayload & AnyRecord {
  const outer = recordOf(elementOrData)
  const data = isRecord(outer.data) ? outer.data : outer
  const { behavior, placement, styling } = WEB_OVERLAY_DEFAULTS
  const mode = data.mode === 'static' ? 'static' : 'interactive'
  const position = textOf(recordOf(data.placement).position) || textOf(data.position) || 'fullscreen'
  return {
    ...data,
    name: textOf(data.name),
    url: normalizePublicHttpsUrl(data.url) || normalizePublicHttpsUrl(data.link) || textOf(data.url),
    mode,
    position,
    behavior: readGroup({ ...behavior, allow_interaction: mode === 'interactive' }, data.behavior),
    placement: readGroup({ ...placement, position }, data.placement),
    styling: readGroup(styling, data.styling),
  }
}

/** The editor's draft of a stored web page, or of a new one. */
export function createWebOverlayDraft(stored?: unknown, elementName = ''): WebOverlayPayload {
  const config = normalizeWebOverlayConfig(stored)
  return { ...config, name: config.name || elementName || textOf(config.title) }
}

/** A pasted address without the white space around it, and with its scheme only once. */
export const cleanWebOverlayUrl = (typed: string): string =>
  typed.trim().replace(/^(?:https?:\/\/\s*)+(https?:\/\/)/i, '$1')

/** The editor's address rule: only a public HTTPS page is valid. An empty field has no error. */
export function validateWebOverlayUrl(typed: string): { valid: boolean; error: string; normalized: string } {
  const cleaned = cleanWebOverlayUrl(typed)
  const address = normalizeWebAddress(cleaned)
  const refuse = (error: string) => ({ valid: false, error, normalized: cleaned })
  if (!cleaned) return refuse('')
  if (!address.ok) return refuse(text('Enter a full HTTPS URL, like https://example.com.'))
  if (!address.url.startsWith('https:'))
    return refuse(text('Use an HTTPS webpage so it can be embedded safely.'))
  return { valid: true, error: '', normalized: address.url }
}
