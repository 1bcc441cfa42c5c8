import type { ComponentType } from 'react'

/**
 * One section of the gallery. A file in `sections/` that exports one as `section` is shown by itself:
 * no list to keep.
 */
export interface KitSection {
  /** The anchor: `/__kit#buttons`. */
  id: string
  title: string
  /** When to use it, in one sentence. */
  about: string
  /** Sections are shown by this number: 1xx ground, 2xx controls, 3xx content, 4xx floating, 5xx whole screens. */
  order: number
  Content: ComponentType
}
