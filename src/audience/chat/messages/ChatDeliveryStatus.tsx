/*
 * Shows how the delivery of a message stands: a waiting line while it is 'sending', a warning with
 * an optional retry once it has 'failed', and nothing in any other state.
 */
import { useTranslation } from '@/lib/language/translate'
import type { ChatMessage } from './chatMessage'

interface ChatDeliveryStatusProps {
  message: Pick<ChatMessage, 'id' | '_delivery' | '_deliveryError' | '_retryable'>
  /**
   * Gets the message's id. The button appears only if this is given and the message is _retryable;
   * otherwise the warning stands alone.
   */
  onRetry?: (messageId: string) => void
}

/** Says of one's own message that the room has not confirmed it. */
export function ChatDeliveryStatus({
  message: { id, _delivery, _deliveryError, _retryable },
  onRetry,
}: ChatDeliveryStatusProps) {
  const t = useTranslation()
  if (_delivery === 'sending')
    return (
      <span role="status" className="text-xs text-muted-foreground">
        {t('Sending…')}
      </span>
    )
  // Messages without a delivery state end here too, so the component can be placed on any message.
  if (_delivery !== 'failed') return null
  return (
    <span role="status" className="basis-full text-xs text-warning">
      {_deliveryError ? t(_deliveryError) : t('Delivery was not confirmed.')}{' '}
      {_retryable && onRetry && (
        <button
          type="button"
          className="focus-ring relative rounded-xs font-semibold underline underline-offset-2 after:absolute after:-inset-3"
          onClick={() => onRetry(id)}
        >
          {t('Retry')}
        </button>
      )}
    </span>
  )
}
