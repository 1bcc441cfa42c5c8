import {
  Film,
  LayoutGrid,
  type LucideIcon,
  Maximize2,
  MessageSquareQuote,
  MonitorPlay,
  PictureInPicture2,
  Presentation,
  RectangleVertical,
  ShoppingBag,
  User,
  Users,
} from 'lucide-react'
import type { LayoutIcon } from './rules/layouts/layoutLibrary'

/** The pictogram of each layout of the library, by its `icon`. */
export const LAYOUT_ICONS: Record<LayoutIcon, LucideIcon> = {
  grid: LayoutGrid,
  upright: RectangleVertical,
  screen: MonitorPlay,
  pip: PictureInPicture2,
  expand: Maximize2,
  person: User,
  people: Users,
  board: Presentation,
  bag: ShoppingBag,
  film: Film,
  quote: MessageSquareQuote,
}
