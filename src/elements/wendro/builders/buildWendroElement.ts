/*
 * Builds the draft of an element from a request in words, or completes the data that a model wrote
 * for it. Both ways meet in buildWendroModelData for most content kinds, while the other kinds go
 * straight to a builder that reads the request. A picked file can supply the link and stand in for
 * missing words. Kinds that cannot exist without a link throw an input error instead of returning
 * a draft.
 */
import type { AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { text } from '@/lib/language/text'
import { createPrompterDraft } from '../../records/prompter'
import { isWendroContentType, type WendroContentType } from '../catalog/wendroTypes'
import { findFirstLink, findHttpsLink, hostLabel } from '../reading/requestLinks'
import { wendroInputError, type WendroContext, type WendroElementDraft } from '../wendroRequest'
import { assetFileName, assetFileUrl } from './accountFile'
import {
  buildWendroCta,
  buildWendroQrCode,
  buildWendroTalkingPoint,
  buildWendroTicker,
  buildWendroWebOverlay,
  wendroQrName,
} from './announceBuilders'
import { buildWendroLeadCapture, buildWendroPoll } from './askBuilders'
import { deriveWendroElementName } from './elementName'
import { buildWendroLeaderboard, buildWendroSpinWheel } from './listBuilders'
import { buildWendroMedia, isMediaKind } from './mediaBuilders'
import {
  buildWendroAuction,
  buildWendroCheckout,
  buildWendroContract,
  buildWendroProduct,
  buildWendroShowcase,
} from './sellBuilders'
import { buildWendroTimer } from './timerBuilder'

interface BuildOptions {
  sourceAsset?: AnyRecord | null
  context?: WendroContext
}

/** Completes what a model wrote for a kind: unusable parts get the defaults of its record. */
export function buildWendroModelData(
  kind: WendroContentType,
  data: AnyRecord,
  name: string,
  { request, sourceAsset, context }: BuildOptions & { request: string },
): AnyRecord {
  // Each entry is a function, so only the chosen kind's builder runs.
  const builders = {
    // The name comes first, so a name in the model's data replaces it.
    cta: () => buildWendroCta({ name, ...data }),
    talking_point: () => buildWendroTalkingPoint(data, name),
    poll: () => buildWendroPoll(data, name, context?.brandKit),
    lead_capture: () => buildWendroLeadCapture(data, name, context?.brandKit),
    product_showcase: () => buildWendroShowcase(data, name),
    checkout: () => buildWendroCheckout(data, name),
    auction: () => buildWendroAuction(data, name),
    contract: () => buildWendroContract(data, name, request, sourceAsset),
  }
  return { ...builders[kind]() }
}

/** Without a model, the request's own words are the content. */
function buildFromWords(kind: WendroContentType, request: string, name: string, options: BuildOptions) {
  // These two builders read the request themselves, for instance to find a price: "Poster from
  // $250" becomes a starting price of 250. The empty object says that no model has written
  // anything.
  if (kind === 'checkout') return buildWendroCheckout({}, name, request)
  if (kind === 'auction') return buildWendroAuction({}, name, request)
  // A headline is enough for the remaining kinds, because their builders fall back on it, as a
  // poll does for its question.
  const data =
    kind === 'product_showcase' ? { products: [buildWendroProduct(request)] } : { headline: request || name }
  return buildWendroModelData(kind, data, name, { ...options, request })
}

/**
 * Throws the refusal as an input error when the source holds no https link, so callers can rely on
 * having one.
 */
function needHttpsLink(source: string, refusal: string): string {
  const link = findHttpsLink(source)
  if (!link) throw wendroInputError(refusal)
  return link
}

/**
 * The text is stored under both content and script, and an empty one is replaced by a greeting.
 */
function buildWendroPrompter(script: string) {
  const content = script || 'Welcome everyone. Let us get started.'
  return { ...createPrompterDraft({ name: 'Prompter script', content }), script: content }
}

/**
 * Builds any kind from the request alone. The link is the picked file's, else `sourceLink`, else
 * the first one in the text. An empty `sourceLink` means that no link in the text is meant for the
 * element.
 */
export function buildWendroElementDirect(
  type: ElementKind,
  words: string,
  { sourceLink, ...options }: BuildOptions & { sourceLink?: string } = {},
): WendroElementDraft {
  const { sourceAsset: file, context: { brandKit } = {} } = options
  // With a file but no words, the file's name serves as the request, and so also feeds the derived
  // name.
  const request = words || assetFileName(file)
  // The ?? matters: with || an empty sourceLink would fall through to the request, and a link
  // there would be used although it was ruled out.
  const source = assetFileUrl(file) || (sourceLink ?? request)
  const derived = deriveWendroElementName(request, type)
  // Passes one name to both the draft and the builder, so the two agree unless the builder ignores
  // it. Callers override the derived name where something better is known, such as the host of a
  // link.
  const draft = (build: (name: string) => object, name = derived) => ({
    type,
    name,
    data: { ...build(name) },
  })

  if (isWendroContentType(type)) return draft((name) => buildFromWords(type, request, name, options))
  if (isMediaKind(type)) {
    // A file's address is taken as it stands, while any other source is searched for a link. The
    // media builder also decides the name, so the draft's callback ignores the one it is given.
    const media = buildWendroMedia(type, assetFileUrl(file) || findFirstLink(source), file, request)
    return draft(() => media.data, media.name)
  }
  switch (type) {
    // The link is needed before the draft, since both the data and the name are made from it. A
    // missing link therefore ends the build here.
    case 'web_overlay': {
      const link = needHttpsLink(source, text('Add a link to the website you want to show.'))
      return draft((name) => buildWendroWebOverlay(link, name, request), hostLabel(link))
    }
    case 'qr_code': {
      const link = needHttpsLink(source, text('Add the link you want people to scan.'))
      return draft((name) => buildWendroQrCode(link, name, brandKit), wendroQrName(link))
    }
    case 'crypto_ticker':
      return draft((name) => buildWendroTicker(request, name), 'Crypto ticker')
    case 'timer':
      return draft((name) => buildWendroTimer(request, name))
    case 'leaderboard':
      return draft((name) => buildWendroLeaderboard(request, name))
    case 'spin_wheel':
      return draft((name) => buildWendroSpinWheel(request, name, brandKit))
    // A kind that no branch above takes becomes a prompter. Give a new kind its own case, or its
    // request will end up as a script.
    default:
      return draft(() => buildWendroPrompter(request))
  }
}
