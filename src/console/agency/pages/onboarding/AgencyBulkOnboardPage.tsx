/*
 * Takes people from a file or from rows typed by hand, has them previewed and then shows the
 * result with its commit button. The shared flow object holds the input, the running request and
 * the error, and both cards and the result work through it. The outcome itself comes in through
 * the page's props and so lives above this page; it sets the step marker and decides whether a
 * result is shown. Input and preview are locked while a request runs.
 */
import { ArrowRight, Download, FileSpreadsheet, Plus, Upload, X } from 'lucide-react'
import { type FormEvent, useRef } from 'react'
import { Alert } from '@/components/ui/Alert'
import { TextField } from '@/components/ui/TextField'
import { useFileZone } from '@/console/support/attachments/useFileZone'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import type { AgencyPageProps } from '../../agencyTabs'
import { AgencyButton, AgencyPageHeader, AgencySection, TwoLines } from '../../shell/pageParts'
import { OnboardingResult } from './OnboardingResult'
import { EMPTY_ROW, type Onboarding, useOnboarding } from './useOnboarding'

/**
 * In the order of the step numbers, which count from 1.
 */
const STEPS = [text('Add people'), text('Preview'), text('Done')]

/**
 * With reached at 2, the first two circles are filled, the second step is marked as current for
 * screen readers and the third is muted.
 */
function Steps({ reached }: { reached: number }) {
  const t = useTranslation()
  return (
    <ol className="flex items-center gap-3 text-sm">
      {STEPS.map((label, index) => (
        <li
          key={label}
          aria-current={index + 1 === reached ? 'step' : undefined}
          className={cn('flex items-center gap-2', index >= reached && 'text-muted-foreground')}
        >
          {index > 0 && <span aria-hidden className="mr-1 hidden h-px w-12 bg-border @xl:block" />}
          <span
            className={cn(
              'grid size-7 shrink-0 place-items-center rounded-full text-xs font-semibold',
              index < reached ? 'bg-primary text-primary-foreground' : 'border',
            )}
          >
            {index + 1}
          </span>
          {t(label)}
        </li>
      ))}
    </ol>
  )
}

/**
 * Dropping and browsing end in the same chooseFile call, so a file is treated alike either way.
 * The label wraps the hidden input, which makes the whole zone clickable.
 */
function FileCard({ flow }: { flow: Onboarding }) {
  const t = useTranslation()
  const zone = useRef<HTMLLabelElement>(null)
  // Takes the first file of a drop and ignores the rest. The zone needs its own lock, since
  // disabling the input doesn't stop drops on the label.
  useFileZone(zone, { onFiles: ([file]) => flow.chooseFile(file), isDisabled: Boolean(flow.running) })
  const Icon = flow.fileName ? FileSpreadsheet : Upload
  return (
    <AgencySection title={t('Upload CSV or TSV File')}>
      <label
        ref={zone}
        className="relative flex min-h-36 flex-1 cursor-pointer flex-col items-center justify-center gap-3 rounded-xl border border-dashed border-input p-4 text-center text-sm transition-colors hover:bg-muted has-focus-visible:outline-2"
      >
        <Icon aria-hidden className="size-6 text-primary" />
        <TwoLines
          first={flow.fileName || t('Drop your CSV or TSV here')}
          second={
            flow.fileName && flow.isFilePreviewed ? t('Uploaded and previewed') : t('or click to browse')
          }
        />
        <input
          type="file"
          accept=".csv,.tsv,text/csv,text/tab-separated-values"
          className="sr-only"
          disabled={Boolean(flow.running)}
          onChange={({ target }) => {
            // Passes undefined when the picker gives no file.
            flow.chooseFile(target.files?.[0])
            // Emptied after reading, so that the same file, corrected on disk, can be picked again
            // and still fires a change event.
            target.value = ''
          }}
        />
      </label>
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className="text-xs text-muted-foreground">
          {t('Columns: {names}', { names: 'firstName, lastName, email, notes' })}
        </p>
        <AgencyButton icon={Download} onClick={flow.downloadTemplate}>
          {t('Download CSV Template')}
        </AgencyButton>
      </div>
    </AgencySection>
  )
}

/**
 * Edits one draft and lists the rows already added. A row has no id, so its index serves both as
 * React key and for removal. It is named by its email, then by its full name, then by number: a
 * first row with notes alone shows as "Manual row 1".
 */
function ManualCard({ flow: { rows, draft, setDraft, addRow, removeRow } }: { flow: Onboarding }) {
  const t = useTranslation()
  // Binds a text field to one part of the draft and copies the others over, since setDraft
  // replaces the whole draft.
  const typed = (name: keyof typeof draft) => ({
    value: draft[name],
    onChange: (value: string) => setDraft({ ...draft, [name]: value }),
  })
  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page, losing the typed
    // rows.
    event.preventDefault()
    // Takes no argument: the row comes from the draft in the flow. The form is noValidate, so the
    // browser doesn't hold back a malformed email at this point.
    addRow()
  }
  return (
    <AgencySection title={t('Add Manually')}>
      <form noValidate className="grid gap-4 @md:grid-cols-2" onSubmit={submit}>
        <TextField label={t('First Name')} placeholder={t('First name')} {...typed('firstName')} />
        <TextField label={t('Last Name')} placeholder={t('Last name')} {...typed('lastName')} />
        <TextField label={t('Email')} type="email" placeholder="jane@example.com" {...typed('email')} />
        <TextField
          label={`${t('Notes')} ${t('(optional)')}`}
          placeholder={t('Optional notes')}
          {...typed('notes')}
        />
        <div className="col-span-full flex justify-end gap-2">
          <AgencyButton variant="ghost" icon={X} onClick={() => setDraft(EMPTY_ROW)}>
            {t('Clear row')}
          </AgencyButton>
          <AgencyButton type="submit" icon={Plus}>
            {t('Add Row')}
          </AgencyButton>
        </div>
      </form>
      <ul className="divide-y border-t text-sm empty:hidden">
        {rows.map(({ email, firstName, lastName }, index) => (
          <li key={index} className="flex items-center justify-between gap-3 py-1.5 wrap-anywhere">
            {email || `${firstName} ${lastName}`.trim() || t('Manual row {n}', { n: index + 1 })}
            <AgencyButton variant="ghost" size="sm" onClick={() => removeRow(index)}>
              {t('Remove')}
            </AgencyButton>
          </li>
        ))}
      </ul>
    </AgencySection>
  )
}

export default function AgencyBulkOnboardPage(props: AgencyPageProps) {
  const t = useRoomTranslation()
  const flow = useOnboarding(props)
  // Read from the props, while the flow made from the same props supplies the actions and their
  // progress.
  const { onboarding } = props
  // No outcome means step 1, a previewed one step 2 and a committed one step 3. The preview button
  // stays in place after a result, in a quieter style, so changed input can be previewed again; it
  // needs some input and no running request.
  return (
    <>
      <AgencyPageHeader
        title={t('Bulk Onboard')}
        subtitle={t('Add many members at once. Each is emailed, and gets a room once they accept.')}
      />
      <Steps reached={onboarding ? { previewed: 2, committed: 3 }[onboarding.step] : 1} />
      <div className="grid gap-6 @4xl:grid-cols-2">
        <FileCard flow={flow} />
        <ManualCard flow={flow} />
      </div>
      <AgencyButton
        variant={onboarding ? 'outline' : 'default'}
        icon={ArrowRight}
        className="self-end"
        disabled={!flow.hasInput || Boolean(flow.running)}
        onClick={flow.preview}
      >
        {flow.running === 'preview' ? t('Previewing...') : t('Continue')}
      </AgencyButton>
      {flow.error && <Alert>{flow.error}</Alert>}
      {onboarding && <OnboardingResult {...onboarding} flow={flow} />}
    </>
  )
}
