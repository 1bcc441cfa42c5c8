import { cutText, listOf, numberOf, recordOf, type AnyRecord, firstFilled } from '@protocol/fields'
import { adjustForContrast, normalizeHexColor, READABLE } from '@/lib/look/hexColors'
import { buildTickerPayload, readTicker, TICKER_COINS } from '../../records/cryptoTicker'
import { normalizeCtaConfig, readCta } from '../../records/cta/cta'
import { normalizeQrCodeConfig } from '../../records/qrCode'
import { readTalkingPoint } from '../../records/talkingPoint'
import { normalizeWebOverlayConfig } from '../../records/webOverlay'
import { hostLabel } from '../reading/requestLinks'
import { splitWendroList, withoutCommand, wordsOf } from '../reading/requestWords'
import { resolveWendroBrandColors, WENDRO_DEFAULT_PALETTE } from './brandColors'
import { LONGEST_NAME } from './elementName'

/** A classic call to action: the given fields, flat or nested, over the "offer" template. */
export function buildWendroCta(data: AnyRecord) {
  const { buttons, ...fields } = normalizeCtaConfig(data)
  return readCta({ ...fields, templateId: 'offer', ...(listOf(buttons).length > 0 && { buttons }) })
}

export const TALKING_POINT_BACKGROUND = '#1f1144'

export function buildWendroTalkingPoint(data: AnyRecord, name = 'Talking point') {
  return readTalkingPoint({
    text: wordsOf(data.text) || wordsOf(data.headline) || name,
    style: firstFilled(data.style, 'lower-third'),
    icon: firstFilled(data.icon, '✨'),
    background: firstFilled(data.backgroundColor, data.background_color, TALKING_POINT_BACKGROUND),
    color: firstFilled(data.textColor, data.text_color),
    auto_hide_ms: numberOf(data.autoHide ?? data.auto_hide) * 1000,
  })
}

/** The id of each coin that the stage knows, by its symbol and by its name in upper case. */
const WENDRO_COIN_IDS: ReadonlyMap<string, string> = new Map(
  TICKER_COINS.flatMap(({ id, symbol, name }) => [
    [symbol, id],
    [name.toUpperCase(), id],
  ]),
)

/** Words that a request for a ticker may hold besides its coins. */
const TICKER_WORDS =
  /\b(?:crypto\w*|ticker|prices?|coins?|live|scrolling|grid|cards?|show|bottom|top|screen|please|the|an?|as|at|in|on|of|for|with)\b/gi

function coinsIn(item: string): string[] {
  const known = item
    .toUpperCase()
    .split(/[^A-Z\d]+/)
    .flatMap((word) => WENDRO_COIN_IDS.get(word) ?? [])
  return known.length > 0 ? known : [item.replaceAll(TICKER_WORDS, '').replaceAll(/[^a-z\d]/gi, '')]
}

const coinsNamedIn = (request: string) =>
  splitWendroList(withoutCommand(request)).flatMap(coinsIn).filter(Boolean)

/** Whether the request names something, but no coin, such as news of the host's own. */
export function lacksCoins(request: string): boolean {
  const [known, named] = [new Set(WENDRO_COIN_IDS.values()), coinsNamedIn(request)]
  return named.length > 0 && !named.some((coin) => known.has(coin))
}

export function buildWendroTicker(request: string, name: string) {
  const coins = lacksCoins(request) ? [] : coinsNamedIn(request)
  const display_style = /grid|\bcards?\b/i.test(request) ? 'grid' : 'scrolling'
  return buildTickerPayload(readTicker({ name, coins, display_style }))
}

export const wendroQrName = (link: string): string => cutText(`QR: ${hostLabel(link)}`, LONGEST_NAME)

/** A code in the brand's secondary color, darkened where a phone could not read it on white. */
export function buildWendroQrCode(url: string, name: string, kit: unknown) {
  const wanted = normalizeHexColor(resolveWendroBrandColors(kit).secondary)
  const isOwn = wanted && wanted !== WENDRO_DEFAULT_PALETTE.secondary
  const qrColor = isOwn ? adjustForContrast(wanted, '#ffffff', READABLE, -1) : undefined
  return normalizeQrCodeConfig({ name, url, qrColor, brand_kit_id: recordOf(kit).id ?? null })
}

export const buildWendroWebOverlay = (url: string, name: string, request: string) =>
  normalizeWebOverlayConfig({
    name,
    url,
    mode: /static|guided|host/i.test(request) ? 'static' : 'interactive',
    styling: { border_enabled: false, border_radius: 8 },
  })
