/*
 * Shows one past meeting in a dialog: its facts, recording, participants, questions, feedback,
 * summary and transcript. MeetingDetail derives from the session what there is to show and whether
 * the viewer counts as its owner, and leaves out the parts that have nothing. Words loads the
 * transcript and the notes through one hook and shares the result with Notes, so generating a
 * summary and deleting the transcript go by the same busy flag.
 */
import { FileText, MessageCircleQuestion, Sparkles, Star, Trash2, Users } from 'lucide-react'
import { idText, isRecord, listOf, textOf } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { RecordingSummaryPanel } from '@/recordings/summary/RecordingSummaryPanel'
import { SummarySection } from '@/recordings/summary/summarySections'
import type { MeetingHistorySession } from '../history/historyRequests'
import {
  countParticipants,
  MeetingBadges,
  MeetingFacts,
  ParticipantAvatar,
  participantNameOf,
  participantsOf,
} from '../history/meetingMarks'
import { sessionTitleOf } from '../history/sessionLabels'
import { FeedbackList } from './FeedbackList'
import { MeetingRecording } from './MeetingRecording'
import { NO_NOTES, type WordPaths, wordPathsOf } from './meetingWords'
import { OxaHistoryRecap } from './OxaHistoryRecap'
import { QaQuestionList } from './QaQuestionList'
import { TranscriptSearch } from './TranscriptSearch'
import { type MeetingWords, useMeetingWords } from './useMeetingWords'

const ICON_COLOR = 'text-muted-foreground'

interface OfMeeting {
  session: MeetingHistorySession
  /**
   * Decides whether the viewer may generate a summary or delete the transcript; reading doesn't
   * depend on it here.
   */
  isOwn: boolean
}

/**
 * The summary part of a meeting, which draws on the hook result that Words already holds and so
 * makes no request of its own on mounting.
 */
function Notes({ session, isOwn, words }: OfMeeting & { words: MeetingWords }) {
  const t = useTranslation()
  const { segments, generate, isChanging } = words
  // NO_NOTES stands in while `data` is undefined, so the destructuring also works before the first
  // answer.
  const { data: { notes, availability, reason } = NO_NOTES, isPending, isFetching, refetch } = words.notes
  const { yourQuestions, theirQuestions } = session
  // A failed load is told by a value inside the data, not by the query's error flag. It replaces
  // the whole panel, because offering to generate a summary would mislead when one may already
  // exist.
  if (availability === 'load_failed') {
    return (
      <ReadFailure message={t('Could not load the summary.')} onRetry={refetch} isRetrying={isFetching} />
    )
  }
  // Without notes, the panel gets the availability and the reason instead, and no questions from
  // the session. The generate callback is missing for a viewer who doesn't own the meeting, and a
  // click does nothing while another change is running, so that the two can't overlap.
  return (
    <>
      {generate.error && <Alert>{generate.error}</Alert>}
      {notes && session.isOfSeveral === true && (
        <Alert role="status" severity="info">
          {t('Several people came one after the other, and this summary is about all of them.')}{' '}
          {isOwn && t('The summary of each talk is under Meeting Notes.')}
        </Alert>
      )}
      <div className="-m-3">
        <RecordingSummaryPanel
          notes={notes ?? { availability, reason }}
          session={notes && { yourQuestions, theirQuestions }}
          loading={isPending}
          hasTranscript={Boolean(segments?.length)}
          generating={generate.isBusy}
          onGenerate={isOwn ? () => void (isChanging || generate.run()) : undefined}
        />
      </div>
    </>
  )
}

/**
 * A component of its own because its hook needs `paths`: the parent renders it only when they
 * exist, and a hook can't be called conditionally.
 */
function Words({ paths, ...meeting }: OfMeeting & { paths: WordPaths }) {
  const t = useTranslation()
  const words = useMeetingWords(paths, meeting.session.isOfSeveral === true)
  const { segments, transcript, notes } = words
  // Both sections wait here until the segments are known, since their initial open state depends
  // on whether there are any. An empty list passes, and so does a failed transcript once
  // `segments` is set, which is what lets the error below appear.
  if (!segments)
    return <Skeleton role="status" aria-label={t('Loading transcript...')} className="h-24 rounded-lg" />
  // With no segments, the transcript section starts closed and has no delete button. The summary
  // can still start open, if the session is marked as having notes or they have already arrived.
  const hasWords = segments.length > 0
  return (
    <>
      <SummarySection
        title={t('AI Summary')}
        icon={Sparkles}
        color={ICON_COLOR}
        defaultOpen={hasWords || Boolean(meeting.session.hasAINotes || notes.data?.notes)}
      >
        <Notes {...meeting} words={words} />
      </SummarySection>
      <SummarySection title={t('Transcript')} icon={FileText} color={ICON_COLOR} defaultOpen={hasWords}>
        {transcript.isError ? (
          <ReadFailure
            message={t('Could not load the transcript.')}
            onRetry={transcript.refetch}
            isRetrying={transcript.isFetching}
          />
        ) : (
          <TranscriptSearch segments={segments} />
        )}
        {meeting.isOwn && hasWords && (
          <Button
            variant="ghost"
            size="sm"
            className="self-end text-destructive"
            disabled={words.isChanging}
            onClick={() => void words.askToDelete()}
          >
            <Trash2 aria-hidden />
            {t('Delete transcript')}
          </Button>
        )}
      </SummarySection>
    </>
  )
}

/**
 * Lists the people known by record and makes up the difference to the full count with a closing
 * line.
 */
function Participants({ session, defaultOpen }: { session: MeetingHistorySession; defaultOpen: boolean }) {
  const t = useTranslation()
  const people = participantsOf(session)
  // The count can exceed the list: with 3 people listed and a count of 5, the badge says 5 and the
  // last item "+2 more".
  const count = countParticipants(session)
  // Without a single listed person the section is dropped, even if the count is above zero.
  if (people.length === 0) return null
  // The email appears only beside a name; for a person without one the second line stays empty.
  // The index serves as the key, so the rows carry no identity of their own if the order changes.
  return (
    <SummarySection
      title={t('Participants')}
      icon={Users}
      color={ICON_COLOR}
      badge={count}
      defaultOpen={defaultOpen}
    >
      <ul className="grid max-h-64 grid-cols-1 gap-2 overflow-y-auto p-0.5 sm:grid-cols-3">
        {people.map((person, index) => (
          <li key={index} className="flex items-center gap-2.5">
            <ParticipantAvatar name={participantNameOf(person, t)} index={index} />
            <span className="min-w-0 leading-tight *:block *:truncate">
              <span>{participantNameOf(person, t)}</span>
              <span className="text-xs text-muted-foreground">
                {textOf(person.name) && textOf(person.email)}
              </span>
            </span>
          </li>
        ))}
        {count > people.length && (
          <li className="self-center text-muted-foreground">
            {t('+{count} more', { count: count - people.length })}
          </li>
        )}
      </ul>
    </SummarySection>
  )
}

/** All that was kept of one meeting. It is mounted while it is open, and anew for another meeting. */
export default function MeetingDetail({
  session,
  onClose,
}: {
  session: MeetingHistorySession
  onClose: () => void
}) {
  const t = useTranslation()
  // Only 'team_admin' marks the meeting as somebody else's; any other role, or none, counts as the
  // viewer's own.
  const meeting = { session, isOwn: session.viewerRole !== 'team_admin' }
  const paths = wordPathsOf(session)
  // Entries that aren't records are dropped before counting, so the badges match what is listed,
  // and a list with nothing usable leaves no section. The feedback below is treated the same way.
  const questions = listOf(session.qaQuestions).filter(isRecord)
  const feedback = listOf(session.feedback).filter(isRecord)
  // Any one of the three is enough, so a session with just a URL or just a list still gets its
  // recording shown.
  const hasRecording = Boolean(
    session.recordingId || session.recordingUrl || listOf(session.recordings).length > 0,
  )
  // The dialog is open for as long as it is mounted, so closing works only if the parent unmounts
  // it in onClose. The participants start open when the session has no transcript.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-3xl max-sm:p-4">
        <DialogHeader className="gap-2">
          <DialogTitle>{sessionTitleOf(session, t)}</DialogTitle>
          <DialogDescription>
            <MeetingFacts session={session} />
          </DialogDescription>
          <MeetingBadges session={session} />
        </DialogHeader>
        {hasRecording && <MeetingRecording {...meeting} />}
        <div className="flex flex-col gap-2">
          <OxaHistoryRecap meetingId={idText(session.roomId)} sessionId={idText(session.sessionId)} />
          <Participants session={session} defaultOpen={!session.hasTranscript} />
          {questions.length > 0 && (
            <SummarySection
              title={t('Q&A')}
              icon={MessageCircleQuestion}
              color={ICON_COLOR}
              badge={questions.length}
            >
              <QaQuestionList questions={questions} />
            </SummarySection>
          )}
          {feedback.length > 0 && (
            <SummarySection title={t('Feedback')} icon={Star} color={ICON_COLOR} badge={feedback.length}>
              <FeedbackList feedback={feedback} />
            </SummarySection>
          )}
          {paths && <Words {...meeting} paths={paths} />}
        </div>
      </DialogContent>
    </Dialog>
  )
}
