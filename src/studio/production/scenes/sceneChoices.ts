/*
 * Holds the types, layouts and colors that the host can choose for a scene, and finds the label of
 * its layout. The labels are only marked for translation here and are translated where they are
 * drawn.
 */
import { text } from '@/lib/language/text'
import { DEFAULT_SCENE_COLOR, type Scene } from '@/stage/rules/scenes/scene'

/**
 * The value is what a scene stores, and the label can differ from it freely, as with 'blank' and
 * 'Custom'.
 */
export const SCENE_TYPES = [
  { value: 'panel', label: text('Panel / Interview') },
  { value: 'teaching', label: text('Teaching') },
  { value: 'demo', label: text('Demo') },
  { value: 'qa', label: text('Q&A') },
  { value: 'sales', label: text('Sales') },
  { value: 'blank', label: text('Custom') },
]

/**
 * Values are compared exactly with stored ones, so the hyphen in 'dual-horizontal' and the
 * underscore in 'speaker_top' both matter.
 */
export const SCENE_LAYOUT_CHOICES = [
  { value: 'gallery', label: text('Gallery') },
  { value: 'solo', label: text('Solo') },
  { value: 'dual-horizontal', label: text('Side by Side') },
  { value: 'speaker_top', label: text('Speaker Top') },
  { value: 'screen', label: text('Screen Share') },
  { value: 'pip', label: text('Picture in Picture') },
]

/**
 * Eight entries fill one row of the swatches, or two rows of four on touch screens. They serve as
 * React keys there, so they must differ from each other.
 */
export const SCENE_COLORS = [
  DEFAULT_SCENE_COLOR,
  '#2563eb',
  '#059669',
  '#d97706',
  '#dc2626',
  '#7c3aed',
  '#0891b2',
  '#65a30d',
]

/** The name of a scene's layout, to be translated; its id where it has none. */
export const layoutLabelOf = ({ layoutId }: Scene) =>
  SCENE_LAYOUT_CHOICES.find(({ value }) => value === layoutId)?.label ?? layoutId
