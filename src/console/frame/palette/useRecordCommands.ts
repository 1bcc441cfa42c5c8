/*
 * Loads sessions, leads and recordings with one query each and turns every record into a palette
 * command. The access flags work twice, first to keep a query from running and then to leave its
 * commands out. Data that has not arrived counts as an empty list, so the result grows as the
 * queries answer, always with sessions before leads before recordings.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarDays, Film, Flag } from 'lucide-react'
import { useNavigate } from 'react-router'
import {
  getScheduledSessionId,
  invitingHostOf,
  scheduledSessionStart,
  scheduledSessionTitle,
  scheduledSessionType,
} from '@/dashboard/sessions/sessionRecord'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { apiClient } from '@/lib/api/apiClient'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { formatDay } from '@/lib/time/formats'
import { fetchLibraryPage } from '@/recordings/library/libraryPage'
import { LIBRARY_KEY, recordingPagePath } from '@/recordings/record/recordingRequests'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { type Lead, readLead } from '../../monetize/leads/lead'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import type { PaletteCommand } from './paletteCommands'

/**
 * People whose leads are all older than the newest 500 are not found.
 */
const MAX_LEADS = 500

/** The latest lead of each person. */
async function fetchPeople(): Promise<Lead[]> {
  // The minus sign asks for the newest first. The filter below relies on it, as it keeps the first
  // lead it meets for each person.
  const leads = (await apiClient.entities.LeadSubmission.list('-createdAt', MAX_LEADS)).map(readLead)
  const seen = new Set<string>()
  return leads.filter(({ id, contact }) => {
    // A lead without an email counts as a person of its own, by id. The add call returns the set,
    // which is truthy, so a new person passes the filter while being noted. Emails a, b, a leave
    // the first a and b.
    const person = contact.email || id
    return !seen.has(person) && seen.add(person)
  })
}

/** The workspace's sessions, leads and latest recordings, as far as the user may open them. */
export function useRecordCommands(): PaletteCommand[] {
  const t = useRoomTranslation()
  const navigate = useNavigate()
  const { setConsoleTab } = useConsoleAddress()
  const { canAccessTab, clinicTeamMember } = useConsoleAccess()
  const [seesSessions, seesLeads, seesRecordings] = [
    canAccessTab('sessions') && !clinicTeamMember,
    canAccessTab('monetize'),
    canAccessTab('recordings'),
  ]
  // Hooks cannot be skipped, so all three queries are set up each time and enabled decides whether
  // they fetch.
  const sessions = useHostScheduledSessions({ enabled: seesSessions, refetchOnMount: true })
  const leads = useQuery({
    ...CONSOLE_QUERY_RULES,
    enabled: seesLeads,
    queryKey: ['leadSubmissions', 'people'],
    queryFn: fetchPeople,
  })
  // The first page, without folder or search, so recordings further back are not found. The object
  // is new on each render, but query keys are compared by content, so this causes no new request.
  const latest = { folderId: null, search: '', page: 1 }
  const library = useQuery({
    enabled: seesRecordings,
    queryKey: [...LIBRARY_KEY, undefined, latest],
    // The signal lets the query abort the request when its result is no longer wanted.
    queryFn: ({ signal }) => fetchLibraryPage(latest, signal),
  })

  const sessionCommands = (sessions.data ?? []).map((session) => {
    const id = getScheduledSessionId(session)
    // The prefix keeps ids of different kinds apart: a session 7 and a lead 7 would otherwise
    // share one key in the palette.
    return {
      id: `session ${id}`,
      label: scheduledSessionTitle(session),
      meta: [invitingHostOf(session), formatDay(scheduledSessionStart(session))].filter(Boolean).join(' · '),
      icon: CalendarDays,
      kind: t('Session'),
      // The parameter's name depends on the type: a webinar "w" opens with manage=w, a meeting "m"
      // with edit=m.
      run: () =>
        setConsoleTab('schedule', { [scheduledSessionType(session) === 'webinar' ? 'manage' : 'edit']: id }),
    }
  })
  // The row shows the company if there is one, else the email. The aliases make both searchable,
  // so an email finds its lead even where the company hides it.
  const leadCommands = (leads.data ?? []).map(({ id, contact: { name, email, company } }) => ({
    id: `lead ${id}`,
    label: name || email || t('Lead'),
    meta: company || email,
    searchAliases: [email, company],
    icon: Flag,
    kind: t('Lead'),
    // The email goes first because two people can share a name.
    run: () => setConsoleTab('leads', { search: email || name }),
  }))
  const recordingCommands = (library.data?.recordings ?? []).map((recording) => ({
    id: `recording ${recording.id}`,
    label: recording.title,
    icon: Film,
    kind: t('Recording'),
    run: () => void navigate(recordingPagePath(recording.id)),
  }))
  // A disabled query can still hand out data from the cache, so the flags are checked again.
  return [
    ...(seesSessions ? sessionCommands : []),
    ...(seesLeads ? leadCommands : []),
    ...(seesRecordings ? recordingCommands : []),
  ]
}
