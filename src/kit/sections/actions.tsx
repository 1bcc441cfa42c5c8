/*
 * Shows helpers at work inside small examples: running a request, copying the address, reading and
 * formatting money, and writing CSV. The requests are timers, so nothing leaves the page. Each
 * example keeps its own state, and the section component only arranges them in the grid.
 */
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { wait } from '@/lib/async/wait'
import { toCsv } from '@/lib/csv/toCsv'
import { saveCsv } from '@/lib/csv/writeCsv'
import { formatMinorAmount, parseAmount } from '@/lib/money'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

/**
 * Each row tests something: the comma in "Okafor, Ada" would split the cell if it were not quoted,
 * a spreadsheet would run a cell starting with "=" as a formula, and the last phone is empty. The
 * text is built once, and the same string is previewed and saved.
 */
const LEADS = toCsv([
  ['Name', 'Phone'],
  ['Okafor, Ada', '+1 555 0100'],
  ['=SUM(A1:A9)', ''],
])

function Actions() {
  // Two separate results of useAction, so each button is disabled by its own isBusy while the
  // other can still be pressed.
  const save = useAction(() => wait(900), { done: 'Saved.' })
  // Rejects after 900 ms with an Error that has no message, so the wording people read has to come
  // from `failed`. The error is drawn under the buttons from disconnect.error.
  const disconnect = useAction(() => wait(900).then(() => Promise.reject(new Error())), {
    failed: 'Could not disconnect.',
    showsErrorInPlace: true,
  })
  return (
    <>
      <Button disabled={save.isBusy} onClick={() => void save.run()}>
        {save.isBusy && <Spinner />} Succeeds
      </Button>
      <Button variant="outline" disabled={disconnect.isBusy} onClick={() => void disconnect.run()}>
        {disconnect.isBusy && <Spinner />} Fails
      </Button>
      {disconnect.error && <ErrorText className="w-full">{disconnect.error}</ErrorText>}
    </>
  )
}

function Amount() {
  const [typed, setTyped] = useState('1249,5')
  // A null or undefined result becomes 0, so the help line still has a number to format. NaN is
  // not nullish: it passes through ?? and is caught by the check below.
  const minor = parseAmount(typed, 'EUR') ?? 0
  // Gives false, not an empty string, when the amount can be read.
  const error = Number.isNaN(minor) && 'Enter an amount like 12.50.'
  return (
    <TextField
      label="Amount"
      help={formatMinorAmount(minor, 'EUR')}
      error={error}
      value={typed}
      onChange={setTyped}
    />
  )
}

function ActionsSection() {
  return (
    <SpecimenGrid>
      <Specimen name="useAction: one run at a time">
        <Actions />
      </Specimen>
      <Specimen name="CopyButton">
        <CopyButton value={window.location.href} label="Copy link" />
        <CopyButton value={window.location.href} label="Copy link" size="icon" variant="ghost" />
      </Specimen>
      <Specimen name="Money: typed, in minor units, shown">
        <Amount />
      </Specimen>
      <Specimen name="CSV: formulas are guarded">
        <pre className="w-full rounded-lg border bg-muted p-3 text-xs">{LEADS}</pre>
        <Button variant="outline" size="sm" onClick={() => void saveCsv(LEADS, 'leads.csv')}>
          Save as a file
        </Button>
      </Specimen>
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'actions',
  title: 'Actions, money and CSV',
  about: 'What most console screens do: run a request, copy a link, show an amount, export a list.',
  order: 260,
  Content: ActionsSection,
}
