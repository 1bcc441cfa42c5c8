import { cn } from '@/lib/look/classNames'
import { oxaMood } from '../../face/oxaMoods'
import { OxaOrb } from '../../face/OxaOrb'
import { useOxaState } from '../session/oxaPresence'

/** The assistant's orb as a small icon; dimmed and still while she is not in the room. */
export function OxaStatusOrb({ size = 16, className }: { size?: number; className?: string }) {
  const mood = useOxaState(({ state }) => state && oxaMood(state))
  return (
    <span
      className={cn(
        'flex shrink-0 items-center justify-center',
        !mood && 'opacity-60 saturate-50',
        className,
      )}
    >
      <OxaOrb size={size} mood={mood ?? 'idle'} still={!mood} />
    </span>
  )
}
