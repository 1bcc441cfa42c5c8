import { listOf, recordOf, type AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { contrastRatio } from '@/lib/look/hexColors'
import { toLiveElementModel, type LiveElementModel } from '../../../live/model/liveElementModel'
import { liveElementPalette } from '../../../live/model/liveTokens'
import { buildDesignerElementData } from '../../../records/designed/buildDesignerElementData'
import { LIVE_ELEMENT_CONTENT_SCHEMAS } from '../../../records/designed/contentSchemas'
import { FONT_NAME_PATTERN } from '../../../records/designed/fieldRules'
import { keepOptionVotes } from '../../../records/designed/keepOptionVotes'
import { DEFAULT_LIVE_ELEMENT_ZONE, type LiveElementType } from '../../../records/designed/liveElementCatalog'
import type {
  LiveColorRole,
  LiveElementDesign,
  LiveElementKit,
  LiveElementOverrides,
} from '../../../records/designed/liveElementDesign'
import { prepareDesignerContent } from './designerContent'
import { DESIGNER_TYPE_INFO } from './designerFields'

export type DraftDesign = Pick<LiveElementDesign, 'preset' | 'motion' | 'zone' | 'overrides'>

/** What the designer works on. A number field of `content` holds the text as it is typed. */
export interface DesignerDraft {
  step: 'template' | 'edit'
  name: string
  design: DraftDesign
  content: AnyRecord
  kit: LiveElementKit | null
}

/** What a card is made from. */
export type DraftCard = Pick<DesignerDraft, 'design' | 'content' | 'kit'>

const BLANK_LISTS = {
  products: [{}],
  options: [{ text: 'Option 1' }, { text: 'Option 2' }],
  segments: [{ label: 'Prize 1' }, { label: 'Prize 2' }],
}

export const blankDesignerContent = (type: LiveElementType): AnyRecord =>
  LIVE_ELEMENT_CONTENT_SCHEMAS[type](BLANK_LISTS)

/** Stored content, with blank entries added to lists that are too short. */
function openedContent(model: LiveElementModel): AnyRecord {
  if (model.key === 'product' && model.content.products.length === 0) return blankDesignerContent(model.type)
  if (model.key === 'poll' && model.content.options.length < 2) {
    return { ...model.content, options: [...model.content.options, ...BLANK_LISTS.options].slice(0, 2) }
  }
  if (model.key === 'wheel' && model.content.segments.length < 2) {
    return { ...model.content, segments: [...model.content.segments, ...BLANK_LISTS.segments] }
  }
  return model.content
}

/** A designed element opens on its fields, anything else on the templates. */
export function initialDesignerState(type: LiveElementType, element?: object | null): DesignerDraft {
  const model = element && toLiveElementModel({ ...element, type })
  if (!model) {
    const design = { preset: 'studio', motion: 'lively', zone: DEFAULT_LIVE_ELEMENT_ZONE } as const
    return { step: 'template', name: '', design, content: blankDesignerContent(type), kit: null }
  }
  const { v: _version, startedAt: _start, kit = null, ...design } = model.design
  return {
    step: 'edit',
    name: model.name || DESIGNER_TYPE_INFO[type].label,
    design,
    content: openedContent(model),
    kit,
  }
}

/** The design with one override set. An empty value removes the override. */
export function withOverride(
  { overrides, ...design }: DraftDesign,
  role: keyof LiveElementOverrides,
  value: string,
): DraftDesign {
  const kept = Object.entries({ ...overrides, [role]: value }).filter(([, own]) => own)
  return kept.length > 0 ? { ...design, overrides: Object.fromEntries(kept) } : design
}

export const hasFontError = ({ overrides }: DraftDesign): boolean =>
  overrides?.font !== undefined && !FONT_NAME_PATTERN.test(overrides.font.trim())

/** The `data` of the element that a draft stands for. The options of a poll keep the votes they have in `stored`. */
export function draftElementData(
  type: LiveElementType,
  { design, content, kit }: DraftCard,
  stored?: unknown,
) {
  const prepared = prepareDesignerContent(type, content)
  const counted = type === 'poll' && {
    options: keepOptionVotes(recordOf(stored).options, listOf(prepared.options)),
  }
  return buildDesignerElementData(type, { ...design, kit }, { ...prepared, ...counted })
}

interface ContrastPair {
  label: string
  colors: [LiveColorRole, LiveColorRole]
  least: number
  /** The pair is checked only while the host overrides one of these colors. */
  causes: LiveColorRole[]
}

const CONTRAST_PAIRS: readonly ContrastPair[] = [
  { label: text('Text'), colors: ['text', 'background'], least: 4.5, causes: ['text', 'background'] },
  {
    label: text('Secondary text'),
    colors: ['muted', 'background'],
    least: 4.5,
    causes: ['muted', 'text', 'background'],
  },
  {
    label: text('Button'),
    colors: ['button', 'background'],
    least: 3,
    causes: ['button', 'background', 'primary'],
  },
  {
    label: text('Button text'),
    colors: ['buttonText', 'button'],
    least: 4.5,
    causes: ['buttonText', 'button', 'primary'],
  },
]

/** The labels of texts and buttons that the host's own colors make hard to read. */
export function lowContrastLabels({ design: { preset, overrides = {} }, kit }: DraftCard): string[] {
  const palette = liveElementPalette(kit, preset, overrides)
  // In the spotlight style the brand color is the background.
  const changed = preset === 'spotlight' ? { background: overrides.primary, ...overrides } : overrides
  return CONTRAST_PAIRS.filter(
    ({ colors: [color, against], least, causes }) =>
      causes.some((role) => changed[role]) && contrastRatio(palette[color], palette[against]) < least,
  ).map(({ label }) => label)
}
