import { text, useTranslation } from '@/lib/language/translate'
import type { ChatMessage } from './chatMessage'

const LABELS = new Map([
  ['owner', text('Host')],
  ['admin', text('Co-host')],
])

/** Marks messages from hosts, so that no guest who takes a host's name is mistaken for them. */
export function HostMark({ message: { senderRole = '' } }: { message: ChatMessage }) {
  const t = useTranslation()
  const label = LABELS.get(senderRole)
  return label && <span className="shrink-0 font-medium text-primary">{t(label)}</span>
}
