/*
 * Makes an SVG picture from a prompt without any image service. A hash of the prompt sets the
 * colors and the places of two circles, and the start of the prompt is written near the bottom
 * edge.
 */
import { createHash } from 'node:crypto'

const escapeText = (text: string) =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`).slice(0, 400)

/** A picture in colors that follow from the prompt, with the prompt on it: the same words give the same picture. */
export function drawPicture(prompt: string, width = 1280, height = 720): string {
  // Three bytes of the hash, each from 0 to 255, are enough. A first byte of 128 gives the hue 128
  // / 256 * 360 = 180.
  const [first = 0, second = 0, third = 0] = createHash('sha256').update(prompt).digest()
  const hue = (first / 256) * 360
  const circle = (x: number, y: number, radius: number, shift: number) =>
    `<circle cx="${x}" cy="${y}" r="${radius}" fill="hsl(${hue + shift} 70% 60%)" opacity="0.35"/>`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
  <defs><linearGradient id="sky" x2="1" y2="1">
    <stop stop-color="hsl(${hue} 55% 32%)"/><stop offset="1" stop-color="hsl(${hue + 60} 60% 18%)"/>
  </linearGradient></defs>
  <rect width="100%" height="100%" fill="url(#sky)"/>
  ${circle((second / 256) * width, height * 0.3, height * 0.35, 40)}
  ${circle((third / 256) * width, height * 0.8, height * 0.45, 90)}
  <text x="50%" y="94%" fill="#fff" opacity="0.7" font-family="sans-serif" font-size="22" text-anchor="middle">${escapeText(prompt.slice(0, 90))}</text>
</svg>`
}
