/*
 * Turns what people type into forms into values the program can keep, or into a refusal. The
 * address and number readers trim text, test its shape before parsing it, then check the parsed
 * value against limits; `ok` tells callers which half of the result they hold. The phone formatter
 * refuses nothing and returns a string even for half-typed input. No state is kept between calls.
 */
import { text } from '../language/text'
import { isWebUrl, parseUrl } from '../links/parseUrl'

/** The hint under a field for a web address. */
export const WEB_ADDRESS_HINT = text('Enter a full web address, like https://www.example.com.')

const MAX_ADDRESS_LENGTH = 2048
/**
 * A colon alone does not make a scheme, or the port in "example.com:8080" would turn "example.com"
 * into one. The schemes that go without slashes are therefore listed by name.
 */
const HAS_SCHEME = /^(?:[a-z][a-z0-9+.-]*:\/\/|(?:javascript|data|vbscript|mailto|tel|file|blob):)/i
const HOST_LABEL = /^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/
const TOP_LEVEL_LABEL = /^(?:[a-z]{2,63}|xn--[a-z0-9-]{2,59})$/
const PRIVATE_ENDING = /\.(?:local|localhost|internal|lan|home|test|invalid)$/

function isPublicHost(host: string): boolean {
  const labels = host.split('.')
  const isWellFormed = labels.length >= 2 && labels.every((label) => HOST_LABEL.test(label))
  return isWellFormed && TOP_LEVEL_LABEL.test(labels.at(-1) ?? '') && !PRIVATE_ENDING.test(host)
}

type WebAddress = { ok: true; url: string } | { ok: false }

/** Reads a typed web address, with or without its scheme, as one that the whole internet can open. */
export function normalizeWebAddress(
  typed: string | null | undefined,
  { maxLength = MAX_ADDRESS_LENGTH } = {},
): WebAddress {
  const address = (typed ?? '').trim()
  // Inner whitespace has to be caught before parsing, since the URL parser silently drops tabs and
  // line breaks.
  if (!address || address.length > maxLength || /\s/.test(address)) return { ok: false }
  const url = parseUrl(HAS_SCHEME.test(address) ? address : `https://${address}`)
  if (!isWebUrl(url) || url.username || url.password) return { ok: false }
  // The final dot of "example.com." is dropped for the host check only; the returned address keeps
  // it. The length is checked again because parsing can lengthen an address, for instance by
  // percent-encoding.
  const isAccepted =
    isPublicHost(url.hostname.toLowerCase().replace(/\.$/, '')) && url.href.length <= maxLength
  return isAccepted ? { ok: true, url: url.href } : { ok: false }
}

export interface NumberRules {
  min?: number
  max?: number
  integer?: boolean
  allowEmpty?: boolean
}

/** A sentence for the translator, with the values of its placeholders. */
export interface FieldError {
  msg: string
  vars?: Readonly<Record<string, number>>
}

type NumberField = { ok: true; value: number | null } | { ok: false; error: FieldError }

const PLAIN_NUMBER = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)$/

/**
 * Expects a finite number that has already failed the rules. With only `max: 10` and `integer`,
 * 12.5 gets "Use {max} or less." and 2.5 falls through to the last line.
 */
function rangeError(value: number, { min, max, integer }: NumberRules): FieldError {
  if (min !== undefined && max !== undefined) {
    const msg = integer ? text('Use a whole number from {min} to {max}.') : text('Use {min} to {max}.')
    return { msg, vars: { min, max } }
  }
  if (min !== undefined) {
    const msg = integer ? text('Use a whole number, {min} or more.') : text('Use {min} or more.')
    return { msg, vars: { min } }
  }
  if (max !== undefined && value > max) return { msg: text('Use {max} or less.'), vars: { max } }
  return { msg: text('Enter a whole number.') }
}

/** Reads a typed number; exponents, units and thousands separators are not numbers here. */
export function parseNumberField(
  typed: string | number | null | undefined,
  rules: NumberRules = {},
): NumberField {
  const input = typeof typed === 'string' ? typed.trim() : typed
  if ((input ?? '') === '' && rules.allowEmpty) return { ok: true, value: null }
  // `Number` alone would read an empty string as 0 and "0x10" as 16, so text must match the
  // pattern first.
  const value = typeof input === 'number' || PLAIN_NUMBER.test(input ?? '') ? Number(input) : Number.NaN
  if (!Number.isFinite(value)) return { ok: false, error: { msg: text('Enter a number.') } }
  const { min = -Infinity, max = Infinity, integer = false } = rules
  const isInRange = value >= min && value <= max && (!integer || Number.isInteger(value))
  return isInRange ? { ok: true, value } : { ok: false, error: rangeError(value, rules) }
}

/**
 * Up to three digits stay bare, so deleting back from "(212) 5" gives "212" and no bracket gets in
 * the way. Five digits, "21255", become "(212) 55".
 */
function formatLocalDigits(digits: string): string {
  if (digits.length <= 3) return digits
  const [area, exchange, line] = [digits.slice(0, 3), digits.slice(3, 6), digits.slice(6)]
  return line ? `(${area}) ${exchange}-${line}` : `(${area}) ${exchange}`
}

/** A phone number as people write it, also while it is being typed. */
export function formatPhoneNumber(typed: string | null | undefined): string {
  const input = (typed ?? '').trim()
  const digits = input.replaceAll(/\D/g, '')
  if (input.startsWith('+') && !digits.startsWith('1')) return `+${digits.slice(0, 15)}`
  if (!digits.startsWith('1')) return formatLocalDigits(digits.slice(0, 10))
  // After a lone "1" there are no local digits yet, and trimming turns "+1 " into "+1".
  return `+1 ${formatLocalDigits(digits.slice(1, 11))}`.trim()
}
