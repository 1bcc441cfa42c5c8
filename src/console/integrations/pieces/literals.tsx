import { Fragment, type ReactNode } from 'react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { useTranslation } from '@/lib/language/translate'
import { getPublicAppOrigin } from '@/lib/links/publicAppUrl'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { toast } from '@/lib/toasts/toast'

/** A path of the API as other systems reach it. */
export const publicApiAddress = (path: string): string =>
  new URL(API_BASE_URL + path, getPublicAppOrigin()).href

/** A translated sentence with elements in the places of its placeholders. */
export const fillIn = (sentence: string, parts: Readonly<Record<string, ReactNode>>): ReactNode =>
  sentence
    .split(/\{(\w+)\}/)
    .map((piece, index) => <Fragment key={index}>{index % 2 ? parts[piece] : piece}</Fragment>)

export const Code = ({ children }: { children: string }) => (
  <code className="rounded bg-muted px-1 py-0.5 text-[0.9em] whitespace-nowrap text-foreground">
    {children}
  </code>
)

export const CodeBlock = ({ label, children }: { label: string; children: string }) => (
  <pre
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls, so keyboards must reach it
    tabIndex={0}
    role="region"
    aria-label={label}
    className="focus-ring max-h-72 overflow-auto rounded-lg border bg-field p-3 text-xs/5"
  >
    {children}
  </pre>
)

interface CopyValueCardProps {
  label: string
  /** What is copied; empty switches the button off. */
  value: string
  /** Shown in place of the value. */
  shown?: string
  copyLabel: string
}

/** A value for another system's settings, with a button that copies it. */
export function CopyValueCard({ label, value, shown = value, copyLabel }: CopyValueCardProps) {
  const t = useTranslation()
  const sayHowElse = (isCopied: boolean) => {
    if (!isCopied) toast.error(t('Could not copy. Select the text and copy it instead.'))
  }
  return (
    <div className="flex items-center gap-2 rounded-lg border bg-field py-1.5 pr-1.5 pl-3">
      <div className="min-w-0 flex-1">
        <p className="text-xs text-muted-foreground">{label}</p>
        <code title={shown} className="block text-xs/5 wrap-anywhere select-all">
          {shown}
        </code>
      </div>
      <CopyButton variant="ghost" size="icon" value={value} label={copyLabel} onOutcome={sayHowElse} />
    </div>
  )
}

interface SecretRowProps {
  /** Known only while the dialog that issued it is open. */
  secret: string | undefined
  masked: string
  copyLabel: string
}

/** A webhook's secret: in the clear once, masked ever after. */
export function SecretRow({ secret = '', masked, copyLabel }: SecretRowProps) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-1.5">
      <CopyValueCard
        label={t('Secret')}
        value={secret}
        shown={secret || masked || t('Hidden after creation')}
        copyLabel={copyLabel}
      />
      {secret ? (
        <p className="text-xs text-warning">
          {t('This secret is only shown once after creation or rotation. Store it now.')}
        </p>
      ) : (
        <p className="text-xs text-muted-foreground">
          {t('Stored webhook secrets stay hidden after creation. Rotate the secret if you need a new one.')}
        </p>
      )}
    </div>
  )
}
