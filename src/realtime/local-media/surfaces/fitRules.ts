/** The places that draw a camera or a shared screen. */
export const SURFACE_KIND = {
  PREJOIN: 'prejoin',
  FEATURED: 'featured',
  GRID: 'grid',
  SIDEBAR: 'sidebar',
  PIP: 'pip',
  SCREEN_SHARE: 'screen_share',
} as const
type SurfaceKind = (typeof SURFACE_KIND)[keyof typeof SURFACE_KIND]

/** When the cameras of a stage fill their tiles; on a phone's stage they always do. */
export const COVER_POLICY = { GALLERY: 'gallery', PHONE_STAGE: 'phone-stage' } as const
type CoverPolicy = (typeof COVER_POLICY)[keyof typeof COVER_POLICY]

/** "cover" fills the box and crops the picture, "contain" shows it whole with bars. */
export type Fit = 'cover' | 'contain'
export type FitMode = Fit | 'adaptive' | 'meeting-camera'

/** What a fit depends on. Aspect ratios are width over height, null while unknown. */
export interface FitFacts {
  sourceAspectRatio?: number | null | undefined
  containerAspectRatio?: number | null | undefined
  surfaceKind?: SurfaceKind | undefined
  contentType?: 'camera' | 'screen' | undefined
  coverPolicy?: CoverPolicy | undefined
}

const USUAL_CAMERA_ASPECT = 16 / 9
const PORTRAIT_BOX_BELOW = 0.9
const NARROW_BOX_BELOW = 1.6
const GALLERY_MAX_STRETCH = 2
const MEETING_COVER_UP_TO = 0.06
const ADAPTIVE_COVER_UP_TO = 0.12
const ADAPTIVE_CONTAIN_FROM = 0.35

const coverIf = (isCovering: boolean): Fit => (isCovering ? 'cover' : 'contain')
const differenceOf = (a: number, b: number) => Math.abs(a - b) / Math.max(a, b)
const isPortrait = (aspect: FitFacts['sourceAspectRatio']) => !!aspect && aspect < 1

const isLargeSurface = ({ surfaceKind }: FitFacts) =>
  surfaceKind === SURFACE_KIND.PREJOIN || surfaceKind === SURFACE_KIND.FEATURED

const isScreen = ({ contentType, surfaceKind }: FitFacts) =>
  contentType === 'screen' || surfaceKind === SURFACE_KIND.SCREEN_SHARE

/** Covers when little is cropped. Large surfaces may crop more than tiles. */
function chooseAdaptiveFit(facts: FitFacts): Fit {
  const { sourceAspectRatio: source, containerAspectRatio: box } = facts
  if (isScreen(facts) || !source || !box) return 'contain'
  if (box < PORTRAIT_BOX_BELOW) return coverIf(isPortrait(source))
  const difference = differenceOf(source, box)
  if (difference <= ADAPTIVE_COVER_UP_TO) return 'cover'
  return coverIf(difference < ADAPTIVE_CONTAIN_FROM && isLargeSurface(facts))
}

/** Shows a camera whole, unless it all but matches a large surface. */
function chooseMeetingCameraFit(facts: FitFacts): Fit {
  const { sourceAspectRatio: source, containerAspectRatio: box } = facts
  if (!box || facts.surfaceKind === SURFACE_KIND.SCREEN_SHARE) return 'contain'
  if (box < PORTRAIT_BOX_BELOW) return coverIf(isPortrait(source))
  const difference = differenceOf(source || USUAL_CAMERA_ASPECT, box)
  return coverIf(isLargeSurface(facts) && difference <= MEETING_COVER_UP_TO)
}

/** Whether a camera fills this box whatever its own shape is. */
function isCoverContainer({ containerAspectRatio: box, coverPolicy }: FitFacts): boolean {
  return coverPolicy === COVER_POLICY.PHONE_STAGE || (!!box && box > 0 && box < NARROW_BOX_BELOW)
}

/** Fills the tile, unless it is more than twice as wide as the picture. */
function chooseGalleryFit(facts: FitFacts): Fit {
  const { sourceAspectRatio: source, containerAspectRatio: box } = facts
  return coverIf(!source || !box || isCoverContainer(facts) || box / source <= GALLERY_MAX_STRETCH)
}

/** A surface's fit by its mode. Unknown pictures cover only a box that any camera fills. */
export function chooseSurfaceFit(facts: FitFacts, fitMode: FitMode, forceFit: Fit | null): Fit {
  const mode = forceFit && !isScreen(facts) ? forceFit : fitMode
  if (mode === 'contain' || (mode === 'cover' && isScreen(facts))) return 'contain'
  if (!facts.sourceAspectRatio) return coverIf(mode === 'cover' && isCoverContainer(facts))
  if (mode === 'cover') return chooseGalleryFit(facts)
  return mode === 'meeting-camera' ? chooseMeetingCameraFit(facts) : chooseAdaptiveFit(facts)
}
