/*
 * Turns a hand-written list of ready-made scenes into the finished list that other modules import.
 * The hand-written entries carry everything except a canvas; one map at module load copies each
 * entry and adds the canvas that sceneCanvasTemplate returns for its id. The order of the
 * hand-written list is therefore the order of the exported one. As the map runs once, all
 * importers share the same entry and config objects, so code that wants to adapt a starter must
 * copy it, nested configs included, before changing anything. The categories are tied to the
 * entries only by matching strings.
 */
import {
  Armchair,
  BadgePercent,
  Flame,
  MessageCircleQuestion,
  Mic,
  MonitorUp,
  PencilRuler,
  Presentation,
  Square,
  Users,
  type LucideIcon,
} from 'lucide-react'
import { text } from '@/lib/language/text'
import { sceneCanvasTemplate } from '@/stage/rules/scenes/canvasTemplates'
import type { SceneFields } from '@/stage/rules/scenes/scene'

/** A ready-made scene. Its id also names its canvas. */
export interface SceneStarter extends Pick<
  SceneFields,
  'name' | 'description' | 'type' | 'layout_preset' | 'layout_config' | 'sources_config' | 'scene_canvas'
> {
  /**
   * Serves as the starter's key and as the argument to sceneCanvasTemplate, so 'sales-offer' here
   * asks for the canvas template 'sales-offer'. The type is a plain string, so the compiler does
   * not notice when the two drift apart; rename an id together with its template. Ids must stay
   * distinct within the list.
   */
  id: string
  /**
   * The icon component itself, not a rendered element, so whoever shows it picks its size and
   * classes. It belongs to the display only and does not survive JSON, so leave it out of data
   * that is stored or sent.
   */
  icon: LucideIcon
  /**
   * Holds the id of an entry in SCENE_STARTER_CATEGORIES, though as a plain string a misspelling
   * still compiles. It is independent of the scene's type: the workshop is filed under
   * 'interactive' while its type is 'teaching'.
   */
  category: string
}

/**
 * No starter has the category 'all', so comparing categories for equality finds nothing for it; it
 * has to be treated as no filter. The other ids split the ten starters into 4 for conversation, 2
 * for presentation, 1 for sales, 2 for interactive and 1 for utility.
 */
export const SCENE_STARTER_CATEGORIES = [
  { id: 'all', label: text('All') },
  { id: 'conversation', label: text('Conversation') },
  { id: 'presentation', label: text('Presentation') },
  { id: 'sales', label: text('Sales') },
  { id: 'interactive', label: text('Interactive') },
  { id: 'utility', label: text('Utility') },
]

/**
 * The type leaves out scene_canvas, so the compiler rejects a canvas written here and the map
 * below stays the one place that sets it. Some facts stand in both configs and must be changed
 * together: the panel has speaker_count 4 and max_speakers 4, the immersive view 9 and 9, the
 * fireside chat 2 and 2, and the demo has pip_size 'small' twice. Starters may share a
 * layout_preset: the panel and the immersive view both use 'gallery' and differ in their counts
 * and grid_style.
 */
const STARTERS: Omit<SceneStarter, 'scene_canvas'>[] = [
  {
    id: 'panel',
    name: text('Panel Discussion'),
    description: text('Multiple speakers in grid layout with equal presence'),
    icon: Users,
    category: 'conversation',
    type: 'panel',
    layout_preset: 'gallery',
    layout_config: {
      main: 'grid',
      speaker_count: 4,
      show_name_tags: true,
      show_logo: true,
      grid_style: 'equal',
    },
    sources_config: {
      layout_style: 'grid',
      max_speakers: 4,
      show_background: true,
      logo_position: 'top_right',
      name_tag_style: 'bottom',
    },
  },
  {
    id: 'immersive',
    name: text('Immersive View'),
    description: text('Up to 9 speakers auto placed into a shared auditorium-style seating layout'),
    icon: Armchair,
    category: 'conversation',
    type: 'panel',
    layout_preset: 'gallery',
    layout_config: {
      main: 'grid',
      speaker_count: 9,
      show_name_tags: true,
      show_logo: true,
      grid_style: 'auditorium',
    },
    sources_config: {
      layout_style: 'grid',
      max_speakers: 9,
      show_background: true,
      logo_position: 'top_right',
      name_tag_style: 'bottom',
    },
  },
  {
    id: 'fireside',
    name: text('Fireside Chat'),
    description: text('Two speakers side-by-side for intimate conversation'),
    icon: Flame,
    category: 'conversation',
    type: 'panel',
    layout_preset: 'dual-horizontal',
    layout_config: {
      main: 'dual',
      speaker_count: 2,
      show_name_tags: true,
      show_logo: true,
      grid_style: 'side_by_side',
    },
    sources_config: {
      layout_style: 'side_by_side',
      max_speakers: 2,
      show_background: true,
      logo_position: 'top_right',
      name_tag_style: 'lower_third',
    },
  },
  {
    id: 'presentation',
    name: text('Presentation with Speaker'),
    description: text('Full-screen slides with picture-in-picture speaker'),
    icon: Presentation,
    category: 'presentation',
    type: 'teaching',
    layout_preset: 'pip',
    layout_config: {
      main: 'slides',
      show_host_pip: true,
      pip_size: 'medium',
      show_logo: true,
      show_persistent_url: false,
    },
    sources_config: {
      slides_fullscreen: true,
      host_camera: 'picture_in_picture',
      pip_position: 'bottom_right',
      pip_size: 'medium',
      logo_position: 'top_left',
    },
  },
  {
    id: 'qa',
    name: text('Q&A Session'),
    description: text('Host focused with space for question overlay'),
    icon: MessageCircleQuestion,
    category: 'interactive',
    type: 'qa',
    layout_preset: 'solo',
    layout_config: { main: 'host_camera', show_logo: true, show_lower_third: true, show_qa_panel: true },
    sources_config: {
      host_camera: 'full_screen',
      logo_position: 'top_right',
      lower_third_text: 'Q&A',
      qa_position: 'left',
    },
  },
  {
    id: 'demo',
    name: text('Screen Share Demo'),
    description: text('Full-screen share with small host camera'),
    icon: MonitorUp,
    category: 'presentation',
    type: 'demo',
    layout_preset: 'screen',
    layout_config: { main: 'screen_share', show_host_pip: true, pip_size: 'small', show_logo: true },
    sources_config: {
      screen_share_fullscreen: true,
      host_camera: 'picture_in_picture',
      pip_position: 'top_right',
      pip_size: 'small',
      logo_position: 'bottom_right',
    },
  },
  {
    id: 'interview',
    name: text('Interview'),
    description: text('Host prominent with smaller guest window'),
    icon: Mic,
    category: 'conversation',
    type: 'panel',
    layout_preset: 'dual-horizontal',
    layout_config: {
      main: 'dual',
      primary_size: 'large',
      secondary_size: 'medium',
      show_name_tags: true,
      show_logo: true,
    },
    sources_config: {
      layout_style: 'primary_secondary',
      primary_position: 'left',
      show_background: true,
      logo_position: 'top_right',
      name_tag_style: 'bottom',
    },
  },
  {
    id: 'sales-offer',
    name: text('Sales Offer'),
    description: text('Host, offer stack, and CTA placement for pitch moments'),
    icon: BadgePercent,
    category: 'sales',
    type: 'sales',
    layout_preset: 'solo',
    layout_config: { main: 'host_camera', show_logo: true, show_lower_third: true, show_cta: true },
    sources_config: {
      host_camera: 'full_screen',
      cta_position: 'bottom_right',
      offer_stack_position: 'right',
    },
  },
  {
    id: 'workshop',
    name: text('Workshop Activity'),
    description: text('Presenter plus activity prompt and participation space'),
    icon: PencilRuler,
    category: 'interactive',
    type: 'teaching',
    layout_preset: 'pip',
    layout_config: { main: 'slides', show_host_pip: true, show_qa_panel: true },
    sources_config: {
      slides_fullscreen: true,
      host_camera: 'picture_in_picture',
      activity_position: 'right',
    },
  },
  {
    id: 'blank',
    name: text('Blank Canvas'),
    description: text('Start from scratch with no preset configuration'),
    icon: Square,
    category: 'utility',
    type: 'teaching',
    layout_preset: 'solo',
    layout_config: { main: 'host_camera', show_logo: false, show_lower_third: false },
    sources_config: { host_camera: 'full_screen' },
  },
]

/** The single scenes that the Add Scene dialog offers. */
export const SCENE_STARTERS: readonly SceneStarter[] = STARTERS.map((starter) => ({
  ...starter,
  scene_canvas: sceneCanvasTemplate(starter.id),
}))
