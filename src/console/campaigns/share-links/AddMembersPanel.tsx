/*
 * Gives out links in three ways, each on its own tab: typing one person, uploading a CSV file or
 * copying the members of another event. Each form sends its command through useLinkManager and
 * runs it in useAction, from which it takes the busy state. The answers to the two list commands
 * carry counts and errors, because some members can fail while the rest get their links. The form
 * for one person is also used outside the panel, where a parent link makes it add second-tier
 * links.
 */
import { Upload } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { type AnyRecord, listOf, numberOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ErrorText } from '@/components/ui/ErrorText'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TextField } from '@/components/ui/TextField'
import { type Choice, OptionalChoiceField } from '@/dashboard/schedule/fields/inputs'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { formatDay } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'
import { type Campaign, campaignIdOf, campaignTitleOf } from '../record/campaign'
import { readMemberRows, type ShareLink, useLinkManager } from './shareLinks'

interface PanelProps {
  eventId: string
  onClose: () => void
}

/**
 * Cancel appears only with a handler, so a form that cannot be closed shows its main button alone.
 * Its type "button" keeps it from submitting the form around it.
 */
function ButtonRow({ onCancel, children }: { onCancel?: () => void; children: ReactNode }) {
  const t = useTranslation()
  return (
    <div className="flex flex-wrap gap-2">
      {children}
      {onCancel && (
        <Button type="button" variant="ghost" onClick={onCancel}>
          {t('Cancel')}
        </Button>
      )}
    </div>
  )
}

/** Gives one person a link: of the first tier, or of the second under `parentLink`. */
export function NewLinkForm({
  eventId,
  parentLink,
  onClose,
}: Pick<PanelProps, 'eventId'> & Partial<PanelProps> & { parentLink?: ShareLink }) {
  const t = useTranslation()
  const manage = useLinkManager(eventId)
  const [email, setEmail] = useState('')
  const [name, setName] = useState('')
  // The parent alone decides the tier. It is named by its token, which is also how the lists find
  // the links under a member.
  const tier = parentLink
    ? { holder_type: 'tier2', parent_token: parentLink.token }
    : { holder_type: 'tier1' }
  const create = useAction(
    () => manage('create', { holder_email: email.trim(), holder_name: name, ...tier }),
    {
      // Only an exact false gives the warning; an answer without `notified` counts as a success.
      // The link exists in both cases, so the fields are emptied and the form closes either way.
      onDone({ notified }) {
        if (notified === false) toast.warning(t('The link was created, but its email could not be sent.'))
        else toast.success(parentLink ? t('Tier 2 link created') : t('Link created and notification sent'))
        // The next person may be typed already.
        setEmail((now) => (now === email ? '' : now))
        setName((now) => (now === name ? '' : now))
        // Under a member there is no `onClose`: the form stays where it is, ready for the next
        // address.
        onClose?.()
      },
    },
  )
  const label = parentLink ? t('Add') : t('Create Link & Send Email')
  return (
    <form
      noValidate
      className="grid items-end gap-3 md:grid-cols-[1fr_1fr_auto]"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and reload the page. Enter submits
        // as well, but not while the submit button is disabled, so a blank email or a running
        // request blocks both ways. Because of `noValidate`, the browser does not check the form
        // of the address.
        event.preventDefault()
        void create.run()
      }}
    >
      <TextField autoComplete="off" type="email" label={t('Email *')} value={email} onChange={setEmail} />
      <TextField
        autoComplete="off"
        label={t('Display Name')}
        placeholder={t('Name (optional)')}
        value={name}
        onChange={setName}
      />
      <ButtonRow onCancel={onClose}>
        <Button type="submit" disabled={create.isBusy || !email.trim()}>
          {create.isBusy ? t('Creating...') : label}
        </Button>
      </ButtonRow>
    </form>
  )
}

/** How many people of a list got no link, or no email with it. */
function describeErrors(t: Translate, { errors }: AnyRecord): string {
  // Only the number of errors is told, not their text. None at all takes the plural, "0 errors.",
  // which shows after a CSV upload; copying from an event leaves the sentence out.
  const count = listOf(errors).length
  return count === 1 ? t('1 error.') : t('{count} errors.', { count })
}

function CsvUpload({ eventId }: { eventId: string }) {
  const t = useTranslation()
  const manage = useLinkManager(eventId)
  const picker = useRef<HTMLInputElement>(null)
  const [outcome, setOutcome] = useState('')
  const importFile = async (file: File) => {
    // Clears the result of the previous file first, so that it cannot stand beside an error of
    // this one.
    setOutcome('')
    // The CSV reader is loaded when a file is chosen, not together with the panel.
    const { readCsvFile } = await import('@/lib/csv/readCsv')
    // The file is read and turned into members before anything is sent, so a failure up to here
    // creates no links.
    const members = readMemberRows(await readCsvFile(file))
    const answer = await manage('bulk_create', { members, holder_type: 'tier1' })
    const created = numberOf(answer.created)
    const links = created === 1 ? t('1 link generated.') : t('{count} links generated.', { count: created })
    // Both counts are shown together, as a list can succeed in part: "3 links generated. 1 error."
    setOutcome(`${links} ${describeErrors(t, answer)}`)
  }
  // The error is drawn below the button, from `upload.error`.
  const upload = useAction(importFile, { showsErrorInPlace: true })
  return (
    <div className="flex flex-col items-start gap-3 text-sm">
      <p className="text-muted-foreground">
        {t('CSV columns:')}{' '}
        <code className="text-foreground">email, first_name, last_name, member_id (opt)</code>.{' '}
        {t('Everybody gets their link by email.')}
      </p>
      <input
        ref={picker}
        hidden
        type="file"
        accept=".csv"
        onChange={({ target }) => {
          // The list of files can be empty, for instance when a choice is taken back; then nothing
          // is uploaded.
          if (target.files?.[0]) void upload.run(target.files[0])
          // Without this, choosing the same file again, say after correcting it, would fire no
          // change event. The upload already holds its File object and does not need the input any
          // more.
          target.value = ''
        }}
      />
      <Button variant="outline" disabled={upload.isBusy} onClick={() => picker.current?.click()}>
        <Upload aria-hidden />
        {t('Choose CSV File')}
      </Button>
      <output className="empty:hidden">{upload.isBusy ? t('Processing...') : outcome}</output>
      {upload.error && <ErrorText role="alert">{upload.error}</ErrorText>}
    </div>
  )
}

function CopyFromEvent({ eventId, allEvents, onClose }: PanelProps & { allEvents: readonly Campaign[] }) {
  const t = useTranslation()
  const manage = useLinkManager(eventId)
  const [sourceId, setSourceId] = useState('')
  const copy = useAction(
    () => manage('copy_from_event', { source_event_id: sourceId, target_event_id: eventId }),
    {
      onDone(answer) {
        const count = numberOf(answer.imported)
        const sentence =
          count === 1
            ? t('Imported 1 member with a fresh link')
            : t('Imported {count} members with fresh links', { count })
        // Errors do not undo what was imported: with 9 members copied and 2 errors, the warning
        // says that 9 were imported and adds "2 errors." below. The panel closes in either case,
        // so the toast is the only place that tells the result.
        if (listOf(answer.errors).length > 0)
          toast.warning(sentence, { description: describeErrors(t, answer) })
        else toast.success(sentence)
        onClose()
      },
    },
  )
  // A webinar that is held every month has the same title each time.
  const describe = (one: Campaign) =>
    [campaignTitleOf(one), formatDay(one.date_time_start)].filter(Boolean).join(' · ')
  // Each choice is a pair of id and text, which is why the filter takes the first element. The
  // event itself is left out, as source and target would be the same.
  const others = allEvents
    .map((one): Choice => [campaignIdOf(one), describe(one)])
    .filter(([id]) => id !== eventId)
  return (
    <div className="grid items-end gap-3 md:grid-cols-[1fr_auto]">
      <OptionalChoiceField
        label={t(
          'Import the Tier 1 member list from a previous event. Fresh tokens will be generated. Everybody gets their link by email.',
        )}
        value={sourceId}
        choices={[['', t('Select a past event...')], ...others]}
        onChange={setSourceId}
      />
      <ButtonRow onCancel={onClose}>
        <Button disabled={!sourceId || copy.isBusy} onClick={() => void copy.run()}>
          {copy.isBusy ? t('Importing...') : t('Import Members')}
        </Button>
      </ButtonRow>
    </div>
  )
}

/** The three ways to give members their links. */
export function AddMembersPanel(props: PanelProps & { allEvents: readonly Campaign[] }) {
  const t = useTranslation()
  // Each form gets all props and takes what it needs. Typing and copying close the panel when they
  // are done; the CSV upload does not use `onClose`, so its counts stay readable.
  return (
    <Card className="p-4 motion-safe:animate-fade-in">
      <Tabs defaultValue="manual">
        <TabsList className="mb-4">
          <TabsTrigger value="manual">{t('Manual')}</TabsTrigger>
          <TabsTrigger value="csv">{t('CSV Upload')}</TabsTrigger>
          <TabsTrigger value="copy">{t('Copy from Event')}</TabsTrigger>
        </TabsList>
        <TabsContent value="manual">
          <NewLinkForm {...props} />
        </TabsContent>
        <TabsContent value="csv">
          <CsvUpload {...props} />
        </TabsContent>
        <TabsContent value="copy">
          <CopyFromEvent {...props} />
        </TabsContent>
      </Tabs>
    </Card>
  )
}
