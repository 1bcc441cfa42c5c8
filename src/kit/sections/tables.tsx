/*
 * Shows a table whose records, sorting and row actions are run by its owner. TablesSection holds
 * the people and the sort direction, derives the sorted rows on each render and passes them to
 * DataTable with the columns. A press on a row action goes back through the render functions into
 * setPeople, and the next render sorts again.
 */
import { Check, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { RowActions, TableRowAction } from '@/components/tables/TableRowAction'
import { Badge } from '@/components/ui/Badge'
import type { KitSection } from '../kitSection'
import { Specimen } from '../Specimen'

/**
 * The third name is 11 letters repeated 6 times, 66 without a space, to test how a cell deals with
 * a word that cannot wrap.
 */
const PEOPLE = [
  { name: 'Ada Okafor', email: 'ada@example.com', isApproved: true },
  { name: 'Gus Lindqvist', email: 'gus@example.com', isApproved: false },
  { name: 'Maximiliana'.repeat(6), email: 'max@example.com', isApproved: false },
]
type Person = (typeof PEOPLE)[number]

function TablesSection() {
  const [people, setPeople] = useState(PEOPLE)
  const [direction, setDirection] = useState<'asc' | 'desc'>('asc')
  // Finds the person by identity, not by email. That works because sorting copies the array but
  // keeps the same objects, so the row handed to an action is the very one in people. Everyone
  // else keeps their object.
  const change = (person: Person, changes: Partial<Person>) =>
    setPeople(people.map((one) => (one === person ? { ...one, ...changes } : one)))
  const columns: DataTableColumn<Person>[] = [
    {
      key: 'name',
      label: 'Name',
      kind: 'primary',
      sortable: true,
      className: 'font-medium',
      render: ({ name }) => name,
    },
    { key: 'email', label: 'Email', render: ({ email }) => email },
    {
      key: 'state',
      label: 'Status',
      render: ({ isApproved }) => (
        <Badge variant={isApproved ? 'success' : 'warning'}>{isApproved ? 'Approved' : 'Pending'}</Badge>
      ),
    },
    {
      key: 'actions',
      label: 'Actions',
      kind: 'actions',
      // Approve is there only while the person is pending, and leaves the row once pressed.
      // Shorten keeps the first 11 characters: the 66-letter name becomes Maximiliana, while Ada
      // Okafor, with 10, stays as it is.
      render: (person) => (
        <RowActions>
          {!person.isApproved && (
            <TableRowAction
              label="Approve"
              icon={Check}
              tone="success"
              alwaysShowLabel
              onClick={() => change(person, { isApproved: true })}
            />
          )}
          <TableRowAction
            label="Shorten"
            icon={Pencil}
            onClick={() => change(person, { name: person.name.slice(0, 11) })}
          />
          <TableRowAction
            label="Remove"
            icon={Trash2}
            tone="danger"
            iconOnly
            confirmation={{ title: 'Remove this person?', description: `${person.name} loses their seat.` }}
            onClick={() => setPeople(people.filter((one) => one !== person))}
          />
        </RowActions>
      ),
    },
  ]
  // toSorted returns a new array; sort would reorder the state in place. Multiplying by -1 turns
  // the order around for desc.
  const rows = people.toSorted(
    (one, other) => one.name.localeCompare(other.name) * (direction === 'asc' ? 1 : -1),
  )
  // The column key is ignored because name is the only sortable one. Without a wanted direction
  // the current one flips.
  const onChange = (_: string, wanted?: 'asc' | 'desc') =>
    setDirection(wanted ?? (direction === 'asc' ? 'desc' : 'asc'))
  // The email serves as row key since no action changes it, while Shorten changes the name.
  return (
    <Specimen name="Sorted, with actions; cards where it is narrow">
      <DataTable
        label="People"
        columns={columns}
        rows={rows}
        rowKey={({ email }) => email}
        sort={{ key: 'name', direction, onChange }}
      />
    </Specimen>
  )
}

export const section: KitSection = {
  id: 'tables',
  title: 'Tables',
  about: 'Many records of one kind. Sort and selection belong to whoever shows the table.',
  order: 360,
  Content: TablesSection,
}
