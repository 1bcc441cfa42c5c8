/*
 * Shows one request for a specialist in a dialog: the people and the outcome, then notes on an
 * expired replacement or an incomplete record, then the timeline. All of it comes from the request
 * passed in, and nothing is fetched here.
 */
import { Link } from 'react-router'
import type { HandoffHistoryRequest } from '@protocol/clinic'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { describeLogEvent, formatHandoffLogTime } from './handoffWords'
import { Facts, HistoryTimeline } from './historyPieces'

interface FullHistoryDialogProps {
  request: HandoffHistoryRequest
  /**
   * Used for the time under the title and for the events alike, so that both are told in the same
   * zone.
   */
  timezone?: string
  /**
   * Not enough on its own: the link also needs a session id, and the signed-in user has to be the
   * doctor of this request.
   */
  canOpenSessions?: boolean
  onClose: () => void
}

/** One request for a specialist, with every event of it. */
export default function FullHistoryDialog({
  request,
  timezone,
  canOpenSessions = false,
  onClose,
}: FullHistoryDialogProps) {
  const t = useTranslation()
  const {
    roomId,
    roomName,
    sessionId,
    doctorId,
    doctorName,
    patientName,
    specialistName,
    outcome = '',
    events,
  } = request
  // Becomes a link that starts with "?", so it stays on the current path and replaces the whole
  // query. URLSearchParams takes care of encoding the ids.
  const session = new URLSearchParams({
    tab: 'meeting-history',
    handoffSession: sessionId,
    handoffRoom: roomId,
  })
  return (
    <TitledDialog
      title={roomName}
      description={formatHandoffLogTime(request.requestedAt, timezone)}
      onClose={onClose}
      className="max-w-2xl"
    >
      <Facts
        facts={[
          [t('Doctor'), doctorName],
          [t('Patient'), patientName],
          [t('Specialist'), specialistName],
          [t('Status'), t(outcome)],
        ]}
      />
      {request.replacementExpired && (
        <Alert severity="warning">
          {t('The replacement request expired after a specialist was admitted.')}
        </Alert>
      )}
      {!request.complete && <Alert severity="info">{t('Earlier events were not fully recorded.')}</Alert>}
      <HistoryTimeline lines={events.map((event) => describeLogEvent(t, event, request, timezone))} />
      {canOpenSessions && sessionId && doctorId === getTokenUserId() && (
        <DialogFooter>
          <Button asChild variant="outline">
            <Link to={`?${session}`}>{t('Open session')}</Link>
          </Button>
        </DialogFooter>
      )}
    </TitledDialog>
  )
}
