// Drawings on a 160 × 120 board. Classes do all the painting and moving (see loaderStyle.ts):
// "f-" fills and "s-" strokes in a role color, "m-" moves, and --i staggers the members of a series.

const points = (count: number, shape: (index: number) => string): string =>
  Array.from({ length: count }, (_, index) => shape(index)).join('')

/**
 * Drawn first in its scene so that the rest covers it. Its faint opacity holds because the
 * breathing only scales it.
 */
const halo = (cx: number, cy: number, r: number): string =>
  `<circle class="f-primary m-breathe" cx="${cx}" cy="${cy}" r="${r}" opacity=".15"/>`

/**
 * The motion is glued to the class name, so it needs its own leading space, as in ' m-shadow';
 * without one the shadow stays still.
 */
const floorShadow = (cx: number, rx: number, motion = ''): string =>
  `<ellipse class="f-shade${motion}" cx="${cx}" cy="112" rx="${rx}" ry="3.5"/>`

/**
 * Carries no --i, so live dots in different places blink together.
 */
const liveDot = (cx: number, cy: number, r: number): string =>
  `<circle class="f-live m-blink" cx="${cx}" cy="${cy}" r="${r}"/>`

/** A four-pointed star whose sides curve inwards. */
const star = (color: 'ink' | 'accent', cx: number, cy: number, r: number, index: number): string => {
  // Distance of each curve's control point from the star's center on both axes. For r = 5 it is
  // 0.9, close to the center, which pulls the sides inwards; a larger factor makes a fuller star.
  const k = r * 0.18
  const curve = (x: number, y: number, toX: number, toY: number) => `q${x} ${y} ${toX} ${toY}`
  const side = r - k
  // Starts at the top point and runs clockwise through right, bottom and left; each curve is
  // relative to where the last one ended.
  const path =
    `M${cx} ${cy - r}` +
    curve(k, side, r, r) +
    curve(-side, k, -r, r) +
    curve(-k, -side, -r, -r) +
    curve(side, -k, r, -r)
  return `<path class="f-${color} m-twinkle" style="--i:${index}" d="${path}z"/>`
}

/** One pair of level bars at the same distance from the microphone. */
const levelBars = (index: number): string => {
  // Bars get shorter away from the microphone; an index beyond the list gets the smallest height.
  const height = [38, 27, 17, 9][index] ?? 9
  const color = index % 2 === 0 ? 'accent' : 'primary'
  // Centers the bar on y = 54, the middle of the halo: a height of 38 runs from 35 to 73.
  const bar = (x: number) =>
    `<rect class="f-${color} m-bar" style="--i:${index}" x="${x}" y="${54 - height / 2}" width="5" height="${height}" rx="2.5"/>`
  // The pair mirrors around x = 80: index 0 stands at 42 and 113, and each further index moves
  // both 10.5 outwards.
  return bar(42 - index * 10.5) + bar(113 + index * 10.5)
}

/**
 * Holes and hub share one group with the disc, so they turn together; the disc sets the group's
 * bounds, which keeps the turn centered on it.
 */
const reel = (cx: number, cy: number, index: number): string => {
  const hole = (turn: number) => {
    // The quarter turn back puts the first hole at the top, and the others follow 120 degrees
    // apart. For the reel at 58, 27 the first hole lies at 58.0, 19.8.
    const angle = (turn * 2 * Math.PI) / 3 - Math.PI / 2
    const x = (cx + 7.2 * Math.cos(angle)).toFixed(1)
    const y = (cy + 7.2 * Math.sin(angle)).toFixed(1)
    return `<circle class="f-primary" cx="${x}" cy="${y}" r="3.3"/>`
  }
  return (
    `<g class="m-reel" style="--i:${index}"><circle class="f-ink" cx="${cx}" cy="${cy}" r="13.5"/>` +
    `${points(3, hole)}<circle class="f-accent" cx="${cx}" cy="${cy}" r="2.2"/></g>`
  )
}

/** A signal arc around the dish's feed point. */
const wave = (index: number): string => {
  // The radii are 12, 19 and 26 for the three arcs in use.
  const r = 12 + index * 7
  // 0.64 and 0.768 are the two legs of a triangle whose long side is about 1, so both ends of the
  // arc lie on the circle around 52, 34. Index 0 starts at 44.3, 24.8 and ends 15.4 further right.
  const half = (r * 0.64).toFixed(1)
  const up = (r * 0.768).toFixed(1)
  return `<path class="s-accent m-wave" style="--i:${index}" stroke-width="3.4" d="M${52 - Number(half)} ${34 - Number(up)}a${r} ${r} 0 0 1 ${Number(half) * 2} 0"/>`
}

/** The complete picture around the inner drawing of a scene. */
const wrapLoaderScenePicture = (drawing: string): string =>
  `<svg class="sl-svg" viewBox="0 0 160 120" fill="none" aria-hidden="true" focusable="false">${drawing}</svg>`

/**
 * Later shapes cover earlier ones. The stand stays outside the bouncing group, whose pivot at 80,
 * 92 is set in the style sheet; moving the microphone means moving that too.
 */
export const MIC_SCENE_PICTURE = wrapLoaderScenePicture(
  halo(80, 54, 46) +
    points(4, levelBars) +
    floorShadow(80, 25, ' m-shadow') +
    '<path class="s-ink" stroke-width="4.5" d="M80 90v16"/>' +
    '<rect class="f-ink" x="61" y="104" width="38" height="6" rx="3"/>' +
    '<g class="m-bounce">' +
    '<path class="s-ink" stroke-width="4.5" d="M58 48v9a22 22 0 0 0 44 0v-9M80 79v8"/>' +
    '<rect class="f-ink" x="65.5" y="14" width="29" height="56" rx="14.5"/>' +
    '<path class="s-shade" stroke-width="3" d="M73 27h14M73 34h14M73 41h14"/>' +
    '<path class="f-primary" d="M65.5 48h29v7h-29z"/>' +
    liveDot(80, 62, 3.2) +
    '</g>',
)

/**
 * The tripod legs meet at 76, 84, the pivot that the style sheet gives to m-pan. Everything in
 * that group, beam and stars included, swings around this point while legs and shadow stand still.
 */
export const CAMERA_SCENE_PICTURE = wrapLoaderScenePicture(
  halo(76, 56, 46) +
    floorShadow(76, 30) +
    '<path class="s-ink" stroke-width="4.5" d="M76 84 54 110M76 84v26M76 84l22 26"/>' +
    '<g class="m-pan">' +
    '<path class="f-accent m-beam" d="M118 50 158 28v60l-40-20z"/>' +
    star('accent', 136, 18, 7, 0) +
    star('ink', 147, 103, 5, 1) +
    reel(58, 27, 0) +
    reel(88, 27, 1) +
    '<rect class="f-ink" x="33" y="50" width="14" height="17" rx="3.5"/>' +
    '<rect class="f-ink" x="43" y="41" width="60" height="37" rx="8"/>' +
    '<path class="f-primary" d="M103 53l12-7.4a2 2 0 0 1 3 1.7v23.4a2 2 0 0 1-3 1.7L103 65z"/>' +
    '<rect class="f-primary" x="51" y="65" width="26" height="5.5" rx="2.75"/>' +
    '<rect class="f-shade" x="51" y="50" width="15" height="7" rx="2.5"/>' +
    liveDot(93, 51.5, 3.4) +
    '<rect class="f-ink" x="68" y="77" width="16" height="8" rx="3"/>' +
    '</g>',
)

/**
 * Two groups are needed: an animated CSS transform replaces the transform attribute of the same
 * element, so the fixed tilt would be lost if it sat on the moving group.
 */
const SATELLITE =
  '<g class="m-float"><g transform="rotate(24 133 34)">' +
  '<path class="s-ink" stroke-width="2.5" d="M115 34h36"/>' +
  '<rect class="f-primary" x="107" y="27" width="16" height="14" rx="2.5"/>' +
  '<rect class="f-primary" x="143" y="27" width="16" height="14" rx="2.5"/>' +
  '<path class="s-shade" stroke-width="1.6" d="M112.3 27v14M117.6 27v14M148.3 27v14M153.6 27v14"/>' +
  '<rect class="f-ink" x="125.5" y="24" width="15" height="20" rx="4"/>' +
  '<path class="s-ink" stroke-width="2.5" d="M133 44v6"/>' +
  '<circle class="f-accent" cx="133" cy="52" r="3"/>' +
  liveDot(133, 31, 2.6) +
  '</g></g>'

/**
 * The post ends at 52, 72, where m-track has its pivot, so the dish swings on top of it. As with
 * the satellite, the fixed tilt has a group of its own inside the moving one.
 */
export const DISH_SCENE_PICTURE = wrapLoaderScenePicture(
  '<path class="f-primary" opacity=".24" d="M2 114a74 42 0 0 1 116 0z"/>' +
    '<path class="s-primary" opacity=".75" stroke-width="3" d="M2 114a74 42 0 0 1 116 0"/>' +
    star('ink', 16, 30, 5, 0) +
    star('accent', 38, 12, 4, 1) +
    star('ink', 96, 10, 4, 2) +
    star('accent', 150, 72, 5, 3) +
    star('ink', 20, 68, 3.5, 4) +
    '<path class="s-ink" stroke-width="5" d="M52 72v26M41 99h22"/>' +
    '<g class="m-track"><g transform="rotate(40 52 70)">' +
    points(3, wave) +
    '<path class="s-ink" stroke-width="3" d="M52 58V38"/>' +
    '<path class="f-ink" d="M22 52a30 27 0 0 0 60 0z"/>' +
    '<ellipse class="f-primary" cx="52" cy="52" rx="30" ry="5"/>' +
    '<circle class="f-accent" cx="52" cy="36" r="4.2"/>' +
    '</g></g>' +
    SATELLITE,
)
