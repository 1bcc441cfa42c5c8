/** What the assistant asks of a host's page, and what the page answers. Only the server sends these. */

export type OxaValues = Record<string, string | number>

/** An English sentence with placeholders in braces, so that each reader can translate it. */
export interface OxaTemplate {
  text: string
  vars: OxaValues
}

/**
 * The answer to "oxa:execute" and "oxa:look". It is also `ok` when the room already was as
 * requested.
 */
export interface OxaActionResult {
  ok: boolean
  /** One English sentence with its values filled in; empty for a look that found its target. */
  message: string
  data?: {
    line?: OxaTemplate
    /** Only some of the approved targets were reached. */
    partial?: boolean
    /** For "oxa:look": the one thing that the action will change, by the name of its argument. */
    pin?: Partial<Record<'scene' | 'brand_kit' | 'person' | 'room' | 'element', string>>
    /** For "oxa:look": the names, if several things are meant. */
    seen?: string[]
    /** For "oxa:look": the ids to send back after the confirmation. */
    targets?: string[]
    kind?: 'video' | 'audio'
  }
}

export interface OxaToolRequest {
  meetingId: string
  /** A request that comes again under the same id is answered again, and not carried out again. */
  requestId?: string
  action: string
  args?: Record<string, unknown>
}

/** Whom an action means. The server has resolved the name already. */
export interface OxaPerson {
  participantId: string
  agoraUid?: string
  name: string
  role?: string
}

/** Puts the values into a sentence; a placeholder without a value stays. */
export const fillBraceTemplate = (template: string, values: OxaValues): string =>
  template.replaceAll(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  )
