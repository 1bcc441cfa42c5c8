import type { ReactNode } from 'react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Form } from '@/components/forms/Form'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import type { SettingsGroup } from '../../shell/formParts'
import { AgencyButton, AgencySection } from '../../shell/pageParts'

interface GroupCardProps {
  title: string
  note: string
  saveLabel: string
  group: Pick<SettingsGroup<object>, 'form' | 'submit' | 'success'>
  /** The fields, in two columns where there is room. */
  children: ReactNode
  /** Under the button: what follows from the saved values. */
  footer?: ReactNode
}

/** A group of settings with its own button and its own message. */
export function GroupCard({ title, note, saveLabel, group, children, footer }: GroupCardProps) {
  const t = useTranslation()
  return (
    <AgencySection title={title} note={note}>
      <Form form={group.form} className="gap-4" onSubmit={group.submit}>
        <div className="grid gap-4 @xl:grid-cols-2">{children}</div>
        {group.success}
        <AgencyButton type="submit" variant="default" className="self-start" disabled={group.form.isBusy}>
          {group.form.isBusy ? t('Saving...') : saveLabel}
        </AgencyButton>
      </Form>
      {footer}
    </AgencySection>
  )
}

/** A record to publish in the DNS, and whether it has been seen there. */
export function DnsRecord({
  type,
  host,
  value,
  valid,
}: {
  type: string
  host: string
  value: string
  valid: boolean
}) {
  const t = useTranslation()
  const facts: [string, ReactNode][] = [
    [t('Type'), type],
    [t('Name / Host'), host],
    [
      t('Value'),
      <>
        {value}
        <CopyButton variant="ghost" size="icon" className="-my-2" value={value} />
      </>,
    ],
    [
      t('Status'),
      <Badge key="status" variant={valid ? 'success' : 'warning'} className="font-sans">
        {valid ? t('Verified') : t('Pending')}
      </Badge>,
    ],
  ]
  return (
    <dl className="grid gap-3 rounded-lg bg-muted p-3 text-xs @3xl:grid-cols-[4rem_1fr_1fr_6rem]">
      {facts.map(([label, fact]) => (
        <div key={label} className="min-w-0">
          <dt className="text-muted-foreground">{label}</dt>
          <dd className="mt-1 flex min-h-5.5 items-center font-mono wrap-anywhere">{fact}</dd>
        </div>
      ))}
    </dl>
  )
}
