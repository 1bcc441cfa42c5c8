import { DEFAULT_TILE_ASPECT as WIDE } from './boxes'

const DEFAULT_PANE_RATIO = 0.2
/** As a share of the stage's height. */
export const RECORDER_PANE_GAP = 0.011
const COLUMN_CHOICES = [1, 2, 3, 4]

/** How many columns of thumbnails the recorder's side pane has, and the share of the stage's width that they need. */
export function recorderSidePaneLayout(count: number, paneRatio = DEFAULT_PANE_RATIO) {
  const tiles = Math.trunc(count)
  if (!(tiles > 0)) return { columns: 1, paneRatio: 0 }
  const widest = paneRatio > 0 && paneRatio <= 1 ? paneRatio : DEFAULT_PANE_RATIO
  const tileHeight = (columns: number) => {
    const rows = Math.ceil(tiles / columns)
    const byWidth = (widest * WIDE - (columns - 1) * RECORDER_PANE_GAP) / columns / WIDE
    return Math.min(byWidth, (1 - (rows - 1) * RECORDER_PANE_GAP) / rows)
  }
  const columns = COLUMN_CHOICES.reduce((best, one) => (tileHeight(one) > tileHeight(best) ? one : best))
  if (tileHeight(columns) <= 0) return { columns: 1, paneRatio: widest }
  return { columns, paneRatio: columns * tileHeight(columns) + ((columns - 1) * RECORDER_PANE_GAP) / WIDE }
}
