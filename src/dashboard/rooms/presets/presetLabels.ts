/*
 * Defines how room presets are presented: the labels, icons, blurbs, colors and thumbnails that
 * belong to the ids of the protocol. The tables are constants built once when the module loads,
 * and their texts are translated later, where they are shown. Those typed as a `Record` over a
 * protocol type make the type checker refuse a missing entry. Layouts are an open list with plain
 * string ids instead, which is why `layoutLookOf` has a fallback for an id that is not in it.
 */
import {
  Aperture,
  Captions,
  ChartColumn,
  CircleDot,
  Clock,
  Coins,
  CreditCard,
  DoorOpen,
  Eye,
  FileText,
  Gavel,
  GraduationCap,
  Handshake,
  Landmark,
  MessageCircleQuestionMark,
  MessageSquare,
  MessagesSquare,
  Mic,
  MonitorUp,
  PartyPopper,
  Presentation,
  Radio,
  ShoppingBag,
  SlidersHorizontal,
  Smile,
  Split,
  Users,
  Wrench,
  type LucideIcon,
} from 'lucide-react'
import type {
  CommerceFeature,
  CoreFeature,
  PermissionLevel,
  PresetCategory,
  PresetPermission,
} from '@protocol/presets/roomPreset'
import { text } from '@/lib/language/text'

/**
 * The parts that categories and permission settings have in common; features use just the label
 * and the icon.
 */
interface Described {
  /**
   * Not translated yet: whoever shows it passes it to `t` or `translate` first.
   */
  label: string
  /**
   * The component itself rather than an element, so the place of use sets its size and classes.
   */
  icon: LucideIcon
  blurb: string
}

/**
 * Label and blurb are both strings, so swapping them would go unnoticed by the type checker; the
 * order of the arguments matters. Categories spread the result and add their own fields, while
 * permissions use it as it is.
 */
const described = (label: string, icon: LucideIcon, blurb: string): Described => ({ label, icon, blurb })

/** How each category is shown; `band` is its color, as a class. */
export const CATEGORY_LOOKS: Readonly<Record<PresetCategory, Described & { emoji: string; band: string }>> = {
  webinar: {
    ...described(text('Webinar'), Presentation, text('One stage, a large audience, questions at the end.')),
    emoji: '🎤',
    band: 'bg-violet-500',
  },
  meeting: {
    ...described(text('Meeting'), Users, text('Everybody is seen and everybody talks.')),
    emoji: '👥',
    band: 'bg-blue-500',
  },
  live_stream: {
    ...described(text('Live Stream'), Radio, text('Go on air with chat and tips.')),
    emoji: '📡',
    band: 'bg-red-500',
  },
  workshop: {
    ...described(text('Workshop'), Wrench, text('Hands-on work in small groups.')),
    emoji: '🛠️',
    band: 'bg-orange-500',
  },
  office_hours: {
    ...described(text('Office Hours'), Clock, text('Visitors wait their turn for a private talk.')),
    emoji: '☕',
    band: 'bg-teal-500',
  },
  podcast: {
    ...described(text('Podcast'), Mic, text('A recorded conversation without distractions.')),
    emoji: '🎙️',
    band: 'bg-pink-500',
  },
  event: {
    ...described(text('Event'), PartyPopper, text('A show for a crowd, with products and tips.')),
    emoji: '🎉',
    band: 'bg-fuchsia-500',
  },
  sales: {
    ...described(text('Sales Room'), Handshake, text('Show the product and close the deal.')),
    emoji: '🤝',
    band: 'bg-emerald-500',
  },
  interview: {
    ...described(text('Interview'), MessagesSquare, text('A host, a guest and questions from the room.')),
    emoji: '💬',
    band: 'bg-cyan-500',
  },
  auction: {
    ...described(text('Auction'), Gavel, text('Live bids with checkout built in.')),
    emoji: '🔨',
    band: 'bg-amber-500',
  },
  conference: {
    ...described(text('Conference'), Landmark, text('A formal round with polls and a record.')),
    emoji: '🏛️',
    band: 'bg-indigo-500',
  },
  training: {
    ...described(text('Training'), GraduationCap, text('Teach from your screen, then practice.')),
    emoji: '🎓',
    band: 'bg-lime-500',
  },
  custom: {
    ...described(text('Custom'), SlidersHorizontal, text('Choose every setting yourself.')),
    emoji: '✨',
    band: 'bg-slate-500',
  },
}

/**
 * One table serves core and commerce features alike, so both groups of switches look up their icon
 * and label in the same way. The label also ends up in the titles of the model's suggestions,
 * where `polls` gives "Enable Polls". The order of entries has no effect on the editor, which
 * walks through the protocol's lists.
 */
export const FEATURE_LOOKS: Readonly<
  Record<CoreFeature | CommerceFeature, Pick<Described, 'label' | 'icon'>>
> = {
  chat: { label: text('Chat'), icon: MessageSquare },
  recording: { label: text('Recording'), icon: CircleDot },
  waiting_room: { label: text('Waiting room'), icon: DoorOpen },
  reactions: { label: text('Reactions'), icon: Smile },
  screen_share: { label: text('Screen sharing'), icon: MonitorUp },
  breakout_rooms: { label: text('Breakout rooms'), icon: Split },
  polls: { label: text('Polls'), icon: ChartColumn },
  q_and_a: { label: text('Q&A'), icon: MessageCircleQuestionMark },
  transcription: { label: text('Transcription'), icon: FileText },
  live_captions: { label: text('Live captions'), icon: Captions },
  background_blur: { label: text('Background blur'), icon: Aperture },
  product_showcase: { label: text('Product showcase'), icon: ShoppingBag },
  checkout: { label: text('Checkout'), icon: CreditCard },
  auctions: { label: text('Auctions'), icon: Gavel },
  tipping: { label: text('Tipping'), icon: Coins },
}

/**
 * The keys are the names under which a preset stores these settings. A label heads its row in the
 * permission grid and is part of the spoken name of each cell, so it should make sense before a
 * level, as in "Record: Everyone". The blurb fills the tooltip beside it.
 */
export const PERMISSION_LOOKS: Readonly<Record<PresetPermission, Described>> = {
  who_can_unmute: described(text('Unmute'), Mic, text('Who may switch their own microphone on.')),
  who_can_share: described(text('Share screen'), MonitorUp, text('Who may put their screen on stage.')),
  chat_permissions: described(text('Chat'), MessageSquare, text('Who may write in the chat.')),
  who_can_see_participants: described(text('See participants'), Eye, text('Who sees the list of people.')),
  recording_permissions: described(text('Record'), CircleDot, text('Who may start and stop a recording.')),
}

/**
 * Used as column headings of the permission grid and as the new value in a suggestion's title,
 * such as "Set Unmute to Host only". The order of the columns comes from `PERMISSION_LEVELS`, not
 * from here.
 */
export const LEVEL_LABELS: Readonly<Record<PermissionLevel, string>> = {
  everyone: text('Everyone'),
  host_and_cohosts: text('Host and co-hosts'),
  host_only: text('Host only'),
}

/**
 * Names a drawing, not a layout, so several layouts could share one. A name added here also needs
 * its tiles in the editor's `TILES`, or that table no longer type checks.
 */
export type ThumbnailType = 'grid' | 'speaker' | 'focus' | 'sidebar' | 'split' | 'pip'

/** The stage layouts that a preset can start with. */
export const PRESET_LAYOUTS: readonly {
  /**
   * This is the value that a preset keeps as its `layout`, and it is matched exactly. After an id
   * is renamed, presets that hold the old one match no entry: `layoutLookOf` then shows the bare
   * id as label, with an empty blurb and the `grid` drawing. Ids must be unique, since the lookup
   * stops at the first match and the editor uses them as React keys.
   */
  id: string
  label: string
  blurb: string
  /**
   * Chosen independently of the id: `gallery` is drawn as `grid`, `screen_filmstrip` as `split`.
   */
  thumbnail: ThumbnailType
}[] = [
  { id: 'gallery', label: text('Gallery'), blurb: text('Everybody at the same size'), thumbnail: 'grid' },
  {
    id: 'speaker_filmstrip',
    label: text('Speaker'),
    blurb: text('The speaker above the others'),
    thumbnail: 'speaker',
  },
  { id: 'focus', label: text('Focus'), blurb: text('One person fills the stage'), thumbnail: 'focus' },
  {
    id: 'screen_thumbnails',
    label: text('Side by Side'),
    blurb: text('Share with participants on the side'),
    thumbnail: 'sidebar',
  },
  {
    id: 'screen_filmstrip',
    label: text('Bottom Filmstrip'),
    blurb: text('Large share with thumbnails below'),
    thumbnail: 'split',
  },
  {
    id: 'presenter_pip',
    label: text('Picture in Picture'),
    blurb: text('The presenter in a corner'),
    thumbnail: 'pip',
  },
]

/** A layout that is not on offer is called by its id. */
export const layoutLookOf = (id: string) =>
  PRESET_LAYOUTS.find((layout) => layout.id === id) ?? {
    id,
    label: id,
    blurb: '',
    thumbnail: 'grid' as const,
  }
