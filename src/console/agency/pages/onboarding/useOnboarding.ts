/*
 * Keeps the input of one onboarding batch and offers the page its actions. The CSV text and the
 * typed rows go to the server for a preview, and the answer is handed to the parent through
 * onOnboarding. Commit then sends the rows of that answer, not the local input, so a preview has
 * to come first. The actions that can fail run through one useAction, so they share one busy state
 * and one error.
 */
import { useState } from 'react'
import type { BulkOnboardResult, BulkOnboardRow, NewMember } from '@protocol/partners/agency'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { statusOf } from '@/lib/api/ApiError'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { readTextFile } from '@/lib/csv/readCsv'
import { text } from '@/lib/language/translate'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { useAgencyCache } from '../../agencyQueries'
import type { AgencyPageProps } from '../../agencyTabs'

export const EMPTY_ROW: NewMember = { firstName: '', lastName: '', email: '', notes: '' }
/**
 * Also the state to return to after a refused file and after a commit.
 */
const NO_FILE = { name: '', text: '', isPreviewed: false }

const STEP_FAILURES = {
  add: text('Bulk onboard failed.'),
  preview: text('Could not preview bulk onboard rows.'),
  commit: text('Could not commit bulk onboard rows.'),
  template: text('Could not download CSV template.'),
}

/** A failure without words of its own gets those of its step. */
async function takeStep(name: keyof typeof STEP_FAILURES, work: () => unknown) {
  try {
    // The await sits inside the try, so a plain throw, as in addRow, and a rejected promise both
    // reach the catch.
    await work()
  } catch (cause) {
    throw cause instanceof Error && cause.message ? cause : new Error(STEP_FAILURES[name], { cause })
  }
}

/** The file and the typed rows of one batch, and the steps from them to new members. One step runs at a time. */
export function useOnboarding({ onboarding, onOnboarding }: AgencyPageProps) {
  const cache = useAgencyCache()
  const [file, setFile] = useState(NO_FILE)
  const [rows, setRows] = useState<readonly BulkOnboardRow[]>([])
  const [draft, setDraft] = useState(EMPTY_ROW)
  // Notes alone do not make a row: an email or a name has to be there.
  const hasDraft = `${draft.email}${draft.firstName}${draft.lastName}`.trim() !== ''
  // A draft that was not added yet still counts. With two rows in the list it goes along as row 3,
  // so preview sends it without a click on add.
  const allRows = hasDraft
    ? [...rows, { ...draft, source: 'manual' as const, rowNumber: rows.length + 1 }]
    : rows
  useUnsavedWork(allRows.length > 0)
  const refresh = () => cache.refresh('overview', 'members', 'usage', 'communications', 'activity-log')
  const commitOnce = useSendOnce<object, BulkOnboardResult>(
    'agency-onboarding',
    agencyApi.commitBulkOnboard,
    refresh,
  )

  async function preview(csvText = file.text) {
    if (!csvText.trim() && allRows.length === 0)
      throw new Error(text('Add a CSV or manual row before previewing.'))
    // The finished batch is dropped before the request, so a preview that fails does not leave the
    // old result standing.
    if (onboarding?.step === 'committed') onOnboarding(null)
    const result = await agencyApi.previewBulkOnboard<BulkOnboardResult>({ csvText, rows: allRows })
    onOnboarding({ step: 'previewed', result })
    // Built on the latest state, because readFile may have set a new file in this same run while
    // `file` here is still the old one.
    setFile((before) => ({ ...before, isPreviewed: true }))
  }

  async function readFile(chosen: File) {
    const content = await readTextFile(chosen).catch(() =>
      Promise.reject(new Error(text('Could not read the file.'))),
    )
    setFile({ name: chosen.name, text: content, isPreviewed: false })
    try {
      // The content is passed on by hand: setFile takes effect with the next render, so file.text
      // would still be the previous file.
      await preview(content)
    } catch (failure) {
      // A file that the server refuses must not stand in the way of the typed rows.
      if (statusOf(failure) === 400) setFile(NO_FILE)
      // Thrown again in every case, so that the step still ends with an error to show.
      throw failure
    }
  }

  async function commit() {
    const previewed = onboarding?.result.rows ?? []
    // With the row numbers, so that the result names the same rows as the preview.
    const sent = previewed.map(({ normalized, email, rowNumber, source }) => ({
      email,
      ...normalized,
      rowNumber,
      source,
    }))
    const result = await commitOnce({ rows: sent })
    if (result.members) cache.set('members', result.members)
    void refresh()
    onOnboarding({ step: 'committed', result })
    // The next batch starts with what has not become a member.
    const isOpen = ({ email }: NewMember) =>
      !result.rows.some((row) => row.status === 'created' && row.email === email.trim().toLowerCase())
    setFile(NO_FILE)
    setRows((before) => before.filter(isOpen))
    setDraft((before) => (isOpen(before) ? before : EMPTY_ROW))
  }

  function addRow() {
    if (!hasDraft) throw new Error(text('Enter at least an email or name before adding a row.'))
    // allRows already ends with the draft and its row number, so storing it is the whole step.
    setRows(allRows)
    setDraft(EMPTY_ROW)
  }

  const downloadTemplate = async () =>
    downloadBlob(await agencyApi.downloadBulkOnboardTemplate(), 'agency-bulk-onboard-template.csv')

  const step = useAction(takeStep, { showsErrorInPlace: true })
  return {
    fileName: file.name,
    isFilePreviewed: file.isPreviewed,
    rows,
    draft,
    setDraft,
    hasInput: file.text.trim() !== '' || allRows.length > 0,
    running: step.busyWith?.[0],
    error: step.error,
    // toSpliced returns a copy, which leaves the array held in state untouched.
    removeRow: (position: number) => setRows(rows.toSpliced(position, 1)),
    addRow: () => void step.run('add', addRow),
    // Without a chosen file nothing runs, and the file held so far stays.
    chooseFile: (chosen?: File) => chosen && void step.run('preview', () => readFile(chosen)),
    // takeStep calls its work without arguments, so preview falls back to file.text.
    preview: () => void step.run('preview', preview),
    commit: () => void step.run('commit', commit),
    downloadTemplate: () => void step.run('template', downloadTemplate),
  }
}

export type Onboarding = ReturnType<typeof useOnboarding>
