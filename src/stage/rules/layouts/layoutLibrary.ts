/*
 * Holds the fixed table of stage layouts as plain data, without any drawing code. Each entry pairs
 * its texts and feature flags with rectangles in percent of the stage, grouped by what fills them:
 * cameras, a shared screen, media or overlays. A small helper turns number tuples into those
 * rectangles while the module loads. The id ties an entry to the rest of the stage rules: the
 * phone rules look up its category and regions by it, and the arranging configs are keyed by it.
 */
import { text } from '@/lib/language/text'

/**
 * The const assertion keeps the three literal values in the type. Without it LayoutCategory would
 * widen to string, and a misspelt category in the table would compile.
 */
const LAYOUT_CATEGORY = { MEETING: 'meeting', WEBINAR: 'webinar', LIVE: 'live' } as const

/**
 * Works out to 'meeting' | 'webinar' | 'live'. The phone fallbacks are a Record over this union,
 * so a new category does not compile until it has a fallback there.
 */
export type LayoutCategory = (typeof LAYOUT_CATEGORY)[keyof typeof LAYOUT_CATEGORY]

/**
 * A name to choose a picture by, not an identity: three layouts share 'pip', for example.
 */
export type LayoutIcon =
  | 'grid'
  | 'upright'
  | 'screen'
  | 'pip'
  | 'expand'
  | 'person'
  | 'people'
  | 'board'
  | 'bag'
  | 'film'
  | 'quote'

/** One rectangle of a layout. */
interface LayoutRegion {
  /**
   * Unique within one layout only; 'host' appears in several of them.
   */
  id: string
  /** In percent of the stage, from its top left corner. */
  area: { x: number; y: number; w: number; h: number }
  /**
   * Says how a region is filled. In the table the first six values belong to cameras and the last
   * four to overlays. Shared screens and media go without a type, since their key in `regions`
   * already tells what they show.
   */
  type?: 'grid' | 'featured' | 'strip' | 'pip' | 'solo' | 'split' | 'lower-third' | 'logo' | 'cta' | 'comment'
  /**
   * Set together with rows, on grid regions: 2 columns by 2 rows make four cells.
   */
  columns?: number
  rows?: number
  /**
   * Given only by live_panel, where 6 equals its 3 columns times 2 rows. Keep the three numbers in
   * step; the other grids leave it undefined.
   */
  maxParticipants?: number
  /**
   * The axis along which a strip runs: horizontal for the 100 by 20 band at the bottom, vertical
   * for the 20 by 100 column at the side.
   */
  direction?: 'horizontal' | 'vertical'
  /**
   * Repeats in words where the area lies, so moving a split or a picture in picture means checking
   * both. The one in presenter_pip ends at 75 + 22 = 97 across and 70 + 25 = 95 down, which is the
   * bottom right.
   */
  position?: 'left' | 'right' | 'bottom-right'
  /** The nominal size of a picture in picture, in percent. */
  size?: number
}

/** A layout that hosts can choose. Its name and description are translated where they are shown. */
export interface StageLayout {
  /**
   * Must have an entry in STAGE_LAYOUT_CONFIGS, which a test checks. Some ids are also written out
   * as plain strings in the phone and share rules, where the compiler does not notice a rename.
   */
  id: string
  name: string
  /**
   * Also picks the phone fallback: 'offer' is a webinar layout, so it becomes 'panel' on a phone.
   */
  category: LayoutCategory
  description: string
  icon: LayoutIcon
  /**
   * Absence does not mean that there is no shared screen: content_focus and content_host_pip have
   * a screenShare region but leave this out.
   */
  mediaType?: 'screen'
  /** Where the people sit beside the shared screen. */
  showPerson?: 'sidebar' | 'bottom'
  /**
   * Each group is optional, so readers need a default. content_focus has no cameras at all, for
   * example.
   */
  regions: {
    /**
     * Counts rectangles, not people: the gallery's grid of four cells is a single entry here.
     */
    cameras?: readonly LayoutRegion[]
    screenShare?: LayoutRegion
    media?: LayoutRegion
    /**
     * Measured on the whole stage, not on the camera beneath: the guest's lower third in
     * 'interview' starts at 52 because that camera starts at 50. The phone rules read these areas
     * too. The panel of 'offer', at x 60 and 40 wide, meets their test of x above 40 and width
     * below 50, so moving or widening an overlay can change what phones show.
     */
    overlays?: readonly LayoutRegion[]
  }
  /**
   * Independent of the regions: 'panel' allows a CTA although it reserves no rectangle for one.
   */
  supportsCTA: boolean
  supportsTalkingPoints: boolean
  supportsCommentsOverlay: boolean
  /**
   * Typed as true rather than boolean, so an entry either sets it or leaves it out. The layouts
   * that set it give the CTA the full height at the right, as in 'offer', where 60 + 40 reaches
   * the edge.
   */
  ctaProminent?: true
  /**
   * Set by live_comment, whose comment box takes x 67 to 97 beside a host who ends at 65.
   */
  commentsProminent?: true
}

/**
 * The tuple is x, y, width, height, not two corners: [0, 80, 100, 20] is the bottom fifth of the
 * stage. Keep x + width and y + height within 100. The type of the details leaves out id and area,
 * because the spread comes last and would replace them.
 */
const region = (
  id: string,
  [x, y, w, h]: [number, number, number, number],
  details?: Omit<LayoutRegion, 'id' | 'area'>,
): LayoutRegion => ({ id, area: { x, y, w, h }, ...details })

/**
 * Ids must be unique, since a lookup with find returns the first match. Regions may overlap on
 * purpose, as overlays and pictures in picture lie over larger areas. Gaps are part of the numbers
 * as well: in screen_filmstrip the share ends at 78 and the strip starts at 80, while x 8 and
 * width 84 leave 8 on either side.
 */
export const STAGE_LAYOUTS: readonly StageLayout[] = [
  {
    id: 'gallery',
    name: text('Gallery View'),
    category: 'meeting',
    description: text('Grid of participants with active speaker highlight'),
    icon: 'grid',
    regions: { cameras: [region('grid', [0, 0, 100, 100], { type: 'grid', columns: 2, rows: 2 })] },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'speaker_filmstrip',
    name: text('Speaker View'),
    category: 'meeting',
    description: text('Active speaker with filmstrip of others'),
    icon: 'upright',
    regions: {
      cameras: [
        region('main', [0, 0, 100, 80], { type: 'featured' }),
        region('filmstrip', [0, 80, 100, 20], { type: 'strip', direction: 'horizontal' }),
      ],
    },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'screen_thumbnails',
    name: text('Screen + Thumbnails'),
    category: 'meeting',
    description: text('Screen share with participant thumbnails'),
    icon: 'screen',
    regions: {
      screenShare: region('screen', [0, 0, 80, 100]),
      cameras: [region('sidebar', [80, 0, 20, 100], { type: 'strip', direction: 'vertical' })],
    },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
    mediaType: 'screen',
    showPerson: 'sidebar',
  },
  {
    id: 'screen_filmstrip',
    name: text('Screen + Filmstrip'),
    category: 'meeting',
    description: text('Large centered share with participant thumbnails below'),
    icon: 'screen',
    regions: {
      screenShare: region('screen', [8, 0, 84, 78]),
      cameras: [region('filmstrip', [0, 80, 100, 20], { type: 'strip', direction: 'horizontal' })],
    },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
    mediaType: 'screen',
    showPerson: 'bottom',
  },
  {
    id: 'presenter_pip',
    name: text('Presenter Mode'),
    category: 'meeting',
    description: text('Content full screen with host PiP'),
    icon: 'pip',
    regions: {
      media: region('content', [0, 0, 100, 100]),
      cameras: [region('pip', [75, 70, 22, 25], { type: 'pip', position: 'bottom-right', size: 20 })],
    },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'focus',
    name: text('Focus View'),
    category: 'meeting',
    description: text('Single source full screen'),
    icon: 'expand',
    regions: { cameras: [region('solo', [0, 0, 100, 100], { type: 'solo' })] },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'stage_host',
    name: text('Stage - Host Full'),
    category: 'webinar',
    description: text('Host full screen with branded frame'),
    icon: 'person',
    regions: {
      cameras: [region('host', [0, 0, 100, 100], { type: 'featured' })],
      overlays: [
        region('lower-third', [0, 85, 50, 15], { type: 'lower-third' }),
        region('logo', [90, 5, 8, 10], { type: 'logo' }),
      ],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'interview',
    name: text('Host + Guest'),
    category: 'webinar',
    description: text('Two-person split interview layout'),
    icon: 'people',
    regions: {
      cameras: [
        region('host', [0, 0, 50, 100], { type: 'split', position: 'left' }),
        region('guest', [50, 0, 50, 100], { type: 'split', position: 'right' }),
      ],
      overlays: [
        region('lower-third-left', [2, 85, 40, 12], { type: 'lower-third' }),
        region('lower-third-right', [52, 85, 40, 12], { type: 'lower-third' }),
      ],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'panel',
    name: text('Panel'),
    category: 'webinar',
    description: text('Grid of 3-4 speakers'),
    icon: 'grid',
    regions: { cameras: [region('panel-grid', [5, 5, 90, 90], { type: 'grid', columns: 2, rows: 2 })] },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'content_focus',
    name: text('Content Focus'),
    category: 'webinar',
    description: text('Slides or screen share full screen'),
    icon: 'board',
    regions: { screenShare: region('content', [0, 0, 100, 100]) },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'content_host_pip',
    name: text('Content + Host'),
    category: 'webinar',
    description: text('Slides with host picture-in-picture'),
    icon: 'pip',
    regions: {
      screenShare: region('slides', [0, 0, 100, 100]),
      cameras: [region('host-pip', [72, 68, 25, 28], { type: 'pip', position: 'bottom-right', size: 25 })],
      overlays: [region('lower-third', [2, 85, 40, 12], { type: 'lower-third' })],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'offer',
    name: text('Offer Layout'),
    category: 'webinar',
    description: text('CTA-focused layout with prominent call-to-action'),
    icon: 'bag',
    regions: {
      cameras: [region('host', [0, 0, 60, 100], { type: 'featured' })],
      overlays: [region('cta-panel', [60, 0, 40, 100], { type: 'cta' })],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
    ctaProminent: true,
  },
  {
    id: 'live_host',
    name: text('Host Scene'),
    category: 'live',
    description: text('Host full screen with polished production styling'),
    icon: 'person',
    regions: {
      cameras: [region('host', [0, 0, 100, 100], { type: 'featured' })],
      overlays: [
        region('lower-third', [0, 82, 55, 15], { type: 'lower-third' }),
        region('logo', [88, 3, 10, 12], { type: 'logo' }),
      ],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: true,
  },
  {
    id: 'live_interview',
    name: text('Interview Scene'),
    category: 'live',
    description: text('Two-person polished interview layout'),
    icon: 'people',
    regions: {
      cameras: [
        region('host', [2, 5, 47, 90], { type: 'split', position: 'left' }),
        region('guest', [51, 5, 47, 90], { type: 'split', position: 'right' }),
      ],
      overlays: [
        region('lower-third-left', [4, 80, 42, 12], { type: 'lower-third' }),
        region('lower-third-right', [54, 80, 42, 12], { type: 'lower-third' }),
      ],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: true,
  },
  {
    id: 'live_panel',
    name: text('Multi-Guest Panel'),
    category: 'live',
    description: text('3-6 speakers in production grid'),
    icon: 'grid',
    regions: {
      cameras: [region('panel', [3, 3, 94, 94], { type: 'grid', columns: 3, rows: 2, maxParticipants: 6 })],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: true,
  },
  {
    id: 'live_media',
    name: text('Media Scene'),
    category: 'live',
    description: text('Video or image full screen'),
    icon: 'film',
    regions: { media: region('media-full', [0, 0, 100, 100]) },
    supportsCTA: false,
    supportsTalkingPoints: false,
    supportsCommentsOverlay: false,
  },
  {
    id: 'live_media_pip',
    name: text('Media + Host'),
    category: 'live',
    description: text('Media with host picture-in-picture'),
    icon: 'pip',
    regions: {
      media: region('media', [0, 0, 100, 100]),
      cameras: [region('host-pip', [74, 70, 24, 27], { type: 'pip', position: 'bottom-right', size: 22 })],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
  },
  {
    id: 'live_comment',
    name: text('Comment Highlight'),
    category: 'live',
    description: text('Host with featured comment from chat'),
    icon: 'quote',
    regions: {
      cameras: [region('host', [0, 0, 65, 100], { type: 'featured' })],
      overlays: [
        region('comment-box', [67, 20, 30, 60], { type: 'comment' }),
        region('lower-third', [2, 82, 45, 14], { type: 'lower-third' }),
      ],
    },
    supportsCTA: false,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: true,
    commentsProminent: true,
  },
  {
    id: 'live_cta',
    name: text('CTA Scene'),
    category: 'live',
    description: text('Live show offer with CTA panel'),
    icon: 'bag',
    regions: {
      cameras: [region('host', [0, 0, 55, 100], { type: 'featured' })],
      overlays: [
        region('cta-panel', [55, 0, 45, 100], { type: 'cta' }),
        region('lower-third', [2, 82, 40, 14], { type: 'lower-third' }),
      ],
    },
    supportsCTA: true,
    supportsTalkingPoints: true,
    supportsCommentsOverlay: false,
    ctaProminent: true,
  },
]
