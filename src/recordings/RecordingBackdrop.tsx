import type { ReactNode } from 'react'
import { AmbientGlows } from '@/components/ambient/AmbientGlows'
import { ClickBurstParticle } from '@/lib/motion/ClickBurstParticle'
import { type ClickBurstOptions, useClickBurst } from '@/lib/motion/useClickBurst'

const SIGNS = ['✦', '◆', '●', '▲', '★', '⬥', '⬡', '◉', '✸']

const GLOWS = [
  { size: 520, color: 'rgba(106, 31, 191, 0.14)', seconds: 22, left: '12%', top: '18%' },
  { size: 420, color: 'rgba(0, 200, 83, 0.07)', seconds: 28, left: '80%', top: '70%' },
  { size: 360, color: 'rgba(6, 182, 212, 0.07)', seconds: 24, left: '62%', top: '8%' },
]

/** The background of a recording's page: drifting glows, and signs that fly up at a click. */
export function RecordingBackdrop({
  children,
  ...limits
}: Pick<ClickBurstOptions, 'mostThrown' | 'mostAlive'> & { children: ReactNode }) {
  const { particles, handleClick, removeParticle } = useClickBurst({ emojis: SIGNS, ...limits })
  return (
    // React also reports clicks in dialogs here, although these lie elsewhere on the page.
    <div
      role="presentation"
      className="min-h-dvh"
      onClick={(event) => event.currentTarget.contains(event.target as Node) && handleClick(event)}
    >
      <AmbientGlows glows={GLOWS} />
      <div className="relative">{children}</div>
      {particles.map(({ id, ...particle }) => (
        <ClickBurstParticle key={id} {...particle} onDone={() => removeParticle(id)} />
      ))}
    </div>
  )
}
