import { describeFailure } from '@/components/actions/useAction'
import { text, translate } from '@/lib/language/translate'
import { showToast } from '@/lib/toasts/toast'
import type { StreamStartRequest } from './streamDestination'

const NAMED_AT_MOST = 3

const ATTENTION_TEXTS = {
  start: text(
    '{names} did not confirm a live connection. Check the stream key and server URL before retrying.',
  ),
  prelaunch: text(
    '{names} did not confirm a live connection. Check the stream key and server URL in streaming settings.',
  ),
  update: text(
    '{names} did not confirm live after the stream update. Check the stream keys and server URLs before retrying.',
  ),
}

export type AttentionCause = keyof typeof ATTENTION_TEXTS

export function tellNeedsAttention(destinations: readonly StreamStartRequest[], cause: AttentionCause): void {
  const names = destinations
    .slice(0, NAMED_AT_MOST)
    .map(({ name, platform }) => name || platform)
    .join(', ')
  showToast({
    title: translate('Some destinations need attention'),
    description: translate(ATTENTION_TEXTS[cause], { names }),
    variant: 'destructive',
  })
}

export function tellPrelaunchLive(count: number): void {
  showToast({
    title: translate("You're live"),
    description:
      count === 1
        ? translate('Now broadcasting to 1 preselected destination.')
        : translate('Now broadcasting to {count} preselected destinations.', { count }),
  })
}

const FAILURES = {
  prelaunch: {
    title: text('Streaming setup needs attention'),
    fallback: text('Open the streaming settings and try starting the selected destination again.'),
  },
  stop: {
    title: text('Live Stream Error'),
    fallback: text('Could not stop the live stream. Please try again.'),
  },
  goLive: {
    title: text('Could not go live'),
    fallback: text('Failed to start the broadcast. Try again or configure a custom RTMP destination.'),
  },
}

export function tellStreamFailure(action: keyof typeof FAILURES, error: unknown): void {
  const { title, fallback } = FAILURES[action]
  const description = describeFailure(translate, error, translate(fallback))
  showToast({ title: translate(title), description, variant: 'destructive', duration: 6_000 })
}
