/*
 * Shows the setup key in readable groups and copies it on a click. The outcome from useCopied
 * drives the icon, the button's label, the message for screen readers and the error that asks
 * people to type the key instead.
 */
import { Check, Copy } from 'lucide-react'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button } from '@/components/ui/Button'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { useTranslation } from '@/lib/language/translate'

/**
 * For display: "ABCDEFGHIJ" becomes "ABCD EFGH IJ", while the copy button takes the key without
 * these spaces. match gives null for an empty key, hence the fallback.
 */
const inGroups = (key: string): string => key.match(/.{1,4}/g)?.join(' ') ?? ''

/** The key for whoever sets up the app on the phone that shows this page. */
export function SetupKeyBox({ setupKey }: { setupKey: string }) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  const isCopied = outcome === 'copied'
  const Icon = isCopied ? Check : Copy
  // The status element stays in the page while empty, so that screen readers notice when its text
  // changes.
  return (
    <div className="flex min-w-0 flex-1 flex-col items-start gap-2 rounded-xl border bg-muted/60 p-3.5">
      <p className="font-medium">
        <span aria-hidden>📱</span> {t('Setting up on this phone?')}
      </p>
      <p className="text-xs text-muted-foreground">
        {t('Copy this key, then choose “Enter a setup key” in the app and paste it.')}
      </p>
      <code data-recording-hidden className="font-mono text-sm leading-relaxed font-semibold select-all">
        {inGroups(setupKey)}
      </code>
      <Button type="button" size="sm" variant="outline" onClick={() => void copy(setupKey)}>
        <Icon aria-hidden />
        {isCopied ? t('Copied!') : t('Copy key')}
      </Button>
      <span role="status" className="sr-only">
        {isCopied && t('Copied!')}
      </span>
      <FieldErrorText role="alert">
        {outcome === 'failed' && t('Copying didn’t work here. Type the key into the app instead.')}
      </FieldErrorText>
    </div>
  )
}
