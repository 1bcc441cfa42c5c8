interface Banners {
  hasTalkingPoint: boolean
  /** The height of the overlay at the stage's edge; 0 without one, and while a presentation suppresses it. */
  overlayHeight: number
  /** The measured height of the featured comment; 0 without one. */
  commentHeight: number
}

/** How far banners and the featured comment keep from the stage's edge, in pixels, so that none covers another. */
export function bannerOffsets({ hasTalkingPoint, overlayHeight, commentHeight }: Banners) {
  const bannerOffset = Math.max(hasTalkingPoint ? 80 : 0, overlayHeight - 8)
  const commentLift = commentHeight > 0 ? 16 + bannerOffset + commentHeight + 8 - overlayHeight : 0
  return { bannerOffset, commentLift }
}
