import { MailCheck } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'

/** Says what happens with the reset email, but never whether there is an account. */
export function DeliveryNote({ email, isCaptured }: { email: string; isCaptured: boolean }) {
  const t = useTranslation()
  const note = useRef<HTMLDivElement>(null)

  // The button that had the focus went away with the form.
  useEffect(() => note.current?.focus(), [])

  return (
    <div
      ref={note}
      role="status"
      tabIndex={-1}
      className="flex flex-col items-center gap-2 text-center outline-none"
    >
      <span className="mb-2 grid size-12 place-items-center rounded-2xl border border-success/30 bg-success/10 text-success">
        <MailCheck aria-hidden className="size-5.5" />
      </span>
      <p className="font-medium wrap-anywhere">{email}</p>
      <p className="text-pretty text-muted-foreground">
        {isCaptured
          ? t('Ask the Studio Staging operator for your reset link or code.')
          : t('If there is a Studio account for this address, you will receive an email with next steps.')}
      </p>
    </div>
  )
}
