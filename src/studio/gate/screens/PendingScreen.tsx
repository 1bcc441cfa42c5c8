/*
 * Picks its wording by what is awaited, and replaces the pending screen by one with a reload
 * button once the wait has lasted eight seconds. Only waits that have a `slow` text change over;
 * the one for the room stays pending however long it takes.
 */
import { Hourglass } from 'lucide-react'
import { StudioStatusScreen } from '@/entry/status-screens/StudioStatusScreen'
import { text } from '@/lib/language/translate'
import { useHasLasted } from '@/lib/time/useHasLasted'
import type { ScreenBrand } from './ClosedGateScreen'

const SLOW_AFTER_MS = 8_000
const CHECKING = text('Checking your identity')

/**
 * The keys are also the allowed values of `awaits`, so a new kind of wait is added here alone. A
 * null `slow` means that no reload is offered.
 */
const WAITS = {
  identity: {
    title: CHECKING,
    description: text('Give us a second to finish loading your profile before joining the room.'),
    slow: text(
      'This is taking longer than usual. Reload the room to retry identity loading instead of staying stuck here.',
    ),
  },
  'host-access': {
    title: CHECKING,
    description: text('Give us a second to finish loading your host access before joining the room.'),
    slow: text(
      'This is taking longer than usual. Reload the room to retry identity loading instead of joining with incomplete host access.',
    ),
  },
  room: {
    title: text('Preparing your room'),
    description: text("We're getting your studio ready; this will only take a moment."),
    slow: null,
  },
}

/** Holds somebody while the gate waits for an answer, and offers a reload when that takes too long. */
export function PendingScreen({ awaits, ...brand }: ScreenBrand & { awaits: keyof typeof WAITS }) {
  const { title, description, slow } = WAITS[awaits]
  // The hook has to run on every render, so a wait without a slow text passes false instead of
  // skipping the call.
  const isSlow = useHasLasted(slow !== null, SLOW_AFTER_MS)
  if (!isSlow) return <StudioStatusScreen pending title={title} description={description} {...brand} />
  return (
    <StudioStatusScreen
      icon={Hourglass}
      title={text('Still checking your identity')}
      description={slow}
      actionLabel={text('Reload and try again')}
      onAction={() => window.location.reload()}
      {...brand}
    />
  )
}
