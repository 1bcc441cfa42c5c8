export type TipSide = 'top' | 'bottom' | 'left'

/** What `ControlTooltips` reads of a button: what to say about it, and on which side. */
export const tooltipOf = (text: string, side: TipSide) => ({ 'data-tip': text, 'data-tip-side': side })
