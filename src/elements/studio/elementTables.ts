import {
  AudioLines,
  Blocks,
  ChartColumn,
  ChartLine,
  CreditCard,
  Dumbbell,
  FerrisWheel,
  FileSignature,
  FileText,
  Gavel,
  Globe,
  GraduationCap,
  HeartHandshake,
  House,
  Image,
  Landmark,
  MessageSquareText,
  MousePointerClick,
  Music,
  Presentation,
  QrCode,
  ScrollText,
  ShoppingBag,
  Sparkles,
  Timer,
  Trophy,
  UserPlus,
  Video,
  type LucideIcon,
} from 'lucide-react'
import { recordOf, textOf } from '@protocol/fields'
import { canonicalElementKind } from '@/lib/elements/elementKinds'
import { text } from '@/lib/language/text'

/** The shelves on which packs of elements are offered. */
export const ELEMENT_PACK_CATEGORIES = [
  { id: 'core', label: text('Essential'), icon: Sparkles },
  { id: 'blockchain', label: text('Blockchain'), icon: Blocks },
  { id: 'real_estate', label: text('Real Estate'), icon: House },
  { id: 'coach', label: text('Coaching'), icon: HeartHandshake },
  { id: 'content_creator', label: text('Content Creators'), icon: Video },
  { id: 'ecommerce', label: text('E-commerce'), icon: ShoppingBag },
  { id: 'fitness', label: text('Fitness'), icon: Dumbbell },
  { id: 'education', label: text('Education'), icon: GraduationCap },
  { id: 'finance', label: text('Finance'), icon: Landmark },
  { id: 'healthcare', label: text('Healthcare'), icon: HeartHandshake },
] as const

/** The pictogram of each kind of element. */
const ELEMENT_KIND_ICONS: Readonly<Record<string, LucideIcon>> = {
  cta: MousePointerClick,
  talking_point: MessageSquareText,
  qr_code: QrCode,
  web_overlay: Globe,
  poll: ChartColumn,
  spin_wheel: FerrisWheel,
  video: Video,
  audio: Music,
  sound_effect: AudioLines,
  timer: Timer,
  presentation: Presentation,
  prompter: ScrollText,
  product_showcase: ShoppingBag,
  checkout: CreditCard,
  lead_capture: UserPlus,
  auction: Gavel,
  contract: FileSignature,
  leaderboard: Trophy,
  crypto_ticker: ChartLine,
  image: Image,
}

/** The pictogram of a kind or one of its aliases; a plain sheet for any other text. */
export function getElementTypeIcon(type: string): LucideIcon {
  const kind = canonicalElementKind(type)
  return (Object.hasOwn(ELEMENT_KIND_ICONS, kind) && ELEMENT_KIND_ICONS[kind]) || FileText
}

/** What an element or a folder is called; empty when it has no name. */
export const elementDisplayName = (element: unknown): string =>
  textOf(recordOf(element).name) || textOf(recordOf(recordOf(element).data).name)
