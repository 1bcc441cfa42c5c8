/*
 * Offers people to add as signers, either from the team or from a chosen room. Each source is
 * mapped to the Candidate shape, whose binding tells where the person came from, and the rows hand
 * these to form.addPeople. Whether somebody was added already is read back from form.state by
 * address, so the rows keep no record of it themselves.
 */
import { useInfiniteQuery, useQuery, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { ContractObserver } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatDay } from '@/lib/time/formats'
import { NativeSelect } from '../../controls/NativeSelect'
import { useTeamMembers } from '../../pickers/useTeamMembers'
import type { BatchSend } from '../state/BatchSend'
import { type Candidate, isAmong, isValidAddress, mailboxOf } from '../state/sendRules'
import { Contact } from './stepParts'

/** Rooms and the people in them, which one button reads again. */
const ROOMS_KEY = 'contract-rooms'

/**
 * The binding gets the address trimmed and in lower case, while the candidate's own email keeps
 * its spelling. Candidates builds its row keys from the binding.
 */
const asExternal = (person: ContractObserver): Candidate => ({
  ...person,
  binding: { source: 'external', name: person.name, email: mailboxOf(person) },
})

/** A live room knows no addresses, so an attendee's is typed here. */
function CandidateRow({ form, candidate }: { form: BatchSend; candidate: Candidate }) {
  const t = useTranslation()
  // Takes the candidate's address only when the row first appears; for a live attendee it starts
  // empty and then holds what is typed. The row key comes from the binding, so typed text stays
  // with the same person if the list changes order.
  const [email, setEmail] = useState(candidate.email)
  // Compares addresses trimmed and in lower case, as withPeople does, so different capitals do not
  // make a second person. It follows the typing: the button reads 'Added' once the typed address
  // belongs to a signer.
  const isAdded = useLive(form.state, ({ setup }) => isAmong(setup.people, { email }))
  const { name } = candidate
  return (
    <li className="flex flex-wrap items-center gap-2 py-1.5">
      <Contact {...candidate} />
      {!candidate.email && (
        <Input
          type="email"
          className="w-52"
          aria-label={t('Email of {name}', { name })}
          placeholder={t('Email address')}
          maxLength={254}
          value={email}
          onChange={(event) => setEmail(event.target.value)}
        />
      )}
      <Button
        type="button"
        variant="outline"
        size="sm"
        aria-label={t('Add {name}', { name })}
        disabled={isAdded || !isValidAddress(email)}
        onClick={() => form.addPeople([{ ...candidate, email }])}
      >
        {isAdded ? t('Added') : t('Add')}
      </Button>
    </li>
  )
}

/**
 * 'Add all' needs at least two people who all have an address. Two past attendees with addresses
 * get it; people in the room now come with an empty one, so they are added row by row. Those
 * already added stay in the list, with their button disabled.
 */
function Candidates({
  form,
  title,
  people,
}: {
  form: BatchSend
  title: string
  people: readonly Candidate[]
}) {
  const t = useTranslation()
  // Lets callers pass a list that is still loading or came back empty without showing a heading
  // over nothing.
  if (people.length === 0) return null
  return (
    <section>
      <header className="flex min-h-8 items-center justify-between gap-2">
        <h4 className="truncate text-xs font-medium text-muted-foreground">{title}</h4>
        {people.length > 1 && people.every(({ email }) => email) && (
          <Button type="button" variant="ghost" size="sm" onClick={() => form.addPeople(people)}>
            {t('Add all')}
          </Button>
        )}
      </header>
      <ul className="divide-y">
        {people.map((candidate) => (
          <CandidateRow key={JSON.stringify(candidate.binding)} form={form} candidate={candidate} />
        ))}
      </ul>
    </section>
  )
}

function TeamPeople({ form }: { form: BatchSend }) {
  const t = useTranslation()
  const { members, loading, failed } = useTeamMembers()
  // This runs before the checks below, so members has to be an array even while loading or after a
  // failure. The host is left out by user id; while form.facts is missing, the comparison is with
  // undefined and nobody is dropped. busyMembersOf looks for the 'member' binding to find signers
  // who cannot also take a team role.
  const people = members
    .filter(({ userId }) => userId !== form.facts?.hostUserId)
    .map(({ userId, name, email }): Candidate => ({ name, email, binding: { source: 'member', userId } }))
  // Loading and failure are handled before the empty list, which would otherwise tell the host
  // that nobody else is on the team when that is not yet known.
  if (loading) return <Spinner />
  if (failed)
    return <ErrorText>{t('Your team could not be loaded. You can still enter their details.')}</ErrorText>
  if (people.length === 0)
    return <p className="text-muted-foreground">{t('Nobody else is on your team yet.')}</p>
  return <Candidates form={form} title={t('Your team')} people={people} />
}

/**
 * Two separate queries let one list appear while the other is loading or has failed. The room's id
 * is in both keys, so each room has its own cached answers. The closing message needs both
 * answers: while past.data is missing, undefined is compared with 0 and the message stays away.
 */
function RoomPeople({ form, roomId }: { form: BatchSend; roomId: string }) {
  const t = useTranslation()
  const { api } = form
  const live = useQuery({
    ...ASKED_ONCE,
    queryKey: [ROOMS_KEY, 'present', roomId],
    queryFn: ({ signal }) => api.getAttendees({ roomId, signal }),
  })
  const past = useQuery({
    ...ASKED_ONCE,
    queryKey: [ROOMS_KEY, 'past', roomId],
    queryFn: ({ signal }) => api.pastRecipients({ roomId, signal }),
  })
  // The empty address is what makes CandidateRow show its input. The binding is passed on as it
  // came, whereas past attendees get theirs from asExternal.
  const present = live.data?.participants.map(({ name, binding }) => ({ name, email: '', binding })) ?? []
  return (
    <>
      {(live.isLoading || past.isLoading) && <Spinner />}
      {live.isError && (
        <ErrorText>{t('Live attendees could not be loaded. You can still enter their details.')}</ErrorText>
      )}
      <Candidates form={form} title={t('In the room now')} people={present} />
      {past.isError && (
        <ErrorText>{t('Past attendees could not be loaded. You can still enter their details.')}</ErrorText>
      )}
      {past.data?.sessions.map(({ sessionId, title, startedAt, people }) => (
        <Candidates
          key={sessionId}
          form={form}
          title={`${title} · ${formatDay(startedAt)}`}
          people={people.map(asExternal)}
        />
      ))}
      {live.data && present.length === 0 && past.data?.sessions.length === 0 && (
        <p className="text-muted-foreground">
          {t('Nobody is in this room, and no past attendee left an email address.')}
        </p>
      )}
    </>
  )
}

/** Picks signers from the team, or from those who are or were in one of the account's rooms. */
export function PeoplePicker({ form, accountId }: { form: BatchSend; accountId: string }) {
  const t = useTranslation()
  // An empty string means the team and matches the first option's value; otherwise this is the id
  // of the chosen room.
  const [roomId, setRoomId] = useState('')
  const cache = useQueryClient()
  const rooms = useInfiniteQuery({
    ...ASKED_ONCE,
    queryKey: [ROOMS_KEY, accountId],
    queryFn: ({ pageParam: page, signal }) => form.api.listRooms({ page, accountId, signal }),
    initialPageParam: 1,
    // Pages count from 1: if page 1 says hasMore, page 2 is next. null ends the list, which makes
    // hasNextPage false and hides the button for more rooms.
    getNextPageParam: ({ hasMore }, _, page) => (hasMore ? page + 1 : null),
  })
  // The key matches by prefix, so the room list and the people of the rooms are reset together. A
  // reset drops the loaded data and fetches the queries in use again, so the room list starts over
  // at its first page. The chosen room stays, being component state, but addresses typed into rows
  // are lost, as the rows disappear until the new answer arrives.
  const refresh = () => void cache.resetQueries({ queryKey: [ROOMS_KEY] })
  return (
    <div className="grid gap-3 rounded-xl bg-secondary/50 p-3.5">
      <div className="flex gap-2">
        <NativeSelect
          aria-label={t('Add people from')}
          className="flex-1"
          value={roomId}
          onChange={(event) => setRoomId(event.target.value)}
        >
          <option value="">{t('Your team')}</option>
          {rooms.data?.pages
            .flatMap((page) => page.rooms)
            .map((room) => (
              <option key={room.roomId} value={room.roomId}>
                {room.name}
              </option>
            ))}
        </NativeSelect>
        {rooms.isSuccess && rooms.hasNextPage && !rooms.isFetching && (
          <Button type="button" variant="outline" onClick={() => void rooms.fetchNextPage()}>
            {t('More rooms')}
          </Button>
        )}
        <Button type="button" variant="outline" size="icon" aria-label={t('Refresh')} onClick={refresh}>
          <RefreshCw aria-hidden />
        </Button>
      </div>
      {rooms.isError && <ErrorText>{t('Your rooms could not be loaded. Refresh to try again.')}</ErrorText>}
      <div className="flex max-h-72 min-w-0 flex-col gap-2 overflow-y-auto">
        {roomId ? <RoomPeople form={form} roomId={roomId} /> : <TeamPeople form={form} />}
      </div>
    </div>
  )
}
