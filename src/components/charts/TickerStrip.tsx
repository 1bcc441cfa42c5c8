import type { ReactNode } from 'react'
import './tickerStrip.css'

const DOT_COLORS = ['#00c853', '#06b6d4', '#a78bfa']

/** Short facts that pass by in one line. Decoration: whatever it says must also stand somewhere else. */
export function TickerStrip({ items = [] }: { items?: readonly ReactNode[] }) {
  if (items.length === 0) return null
  return (
    <div aria-hidden className="ticker-strip text-muted-foreground">
      <div>
        {[...items, ...items].map((item, index) => (
          <span key={index}>
            <i style={{ background: DOT_COLORS[(index % items.length) % DOT_COLORS.length] }} />
            {item}
          </span>
        ))}
      </div>
    </div>
  )
}
