/*
 * Asks the host to confirm an end for everybody and lists what would be lost by it. Each opening
 * asks the room afresh for auction winners, current leaders and unsigned contracts, while received
 * files and the planned event come from live state in the studio. The warnings only inform: none
 * of them holds back the confirmation, which goes to `endWebinar` or `endMeetingForAll` depending
 * on `kind`.
 */
import { CircleStop, PhoneOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { isOwnMessage } from '@/audience/chat/store/chatPeople'
import { formatAuctionMoney } from '@/elements/stage/auction/auctionWords'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { emitRoomRequest, type RoomReply } from '@/realtime/room/delivery/emitRoomRequest'
import { chatOf } from '../panels/chat/chatOf'
import type { DialogProps } from '../places/Place'
import { endMeetingForAll } from '../session/ending/endMeetingForAll'
import { endWebinar } from '../session/ending/endWebinar'
import { heldEventOf } from '../session/heldEvent'
import { useStudio, useStudioRole } from '../state/useStudio'
import { QuestionDialog } from './QuestionDialog'

interface EndSessionProps extends DialogProps {
  /**
   * "all" removes everyone and closes the room; "webinar" removes attendees and speakers, while
   * host and co-hosts stay.
   */
  kind: 'all' | 'webinar'
  liveAttendeeCount: number
  /** When the webinar was launched that the host saw when pressing End. */
  launchShown: number | null
}

/** What the room answers while the question is open. */
function useRoomAnswer<Name extends 'auction:unreached-winners' | 'meeting-state:contracts-unsigned'>(
  name: Name,
  isAsked: boolean,
): Partial<RoomReply<Name>> {
  const { room } = useStudio()
  // Empty until the reply is there, and a reply may lack the lists. Callers must give each field a
  // default.
  const [answer, setAnswer] = useState<Partial<RoomReply<Name>>>({})
  useEffect(() => {
    if (!isAsked) return undefined
    // Belongs to this one opening. A reply that arrives after closing is dropped, so it can't
    // overwrite the answer to a later question.
    let isWanted = true
    // Read once per opening: a change of socket or meeting while the dialog is open does not ask
    // again.
    const { socket, meetingId } = room.get()
    void emitRoomRequest(socket, name, { meetingId: meetingId ?? '' }).then(
      (reply) => isWanted && setAnswer(reply),
    )
    return () => {
      isWanted = false
      // Without this, reopening would show the former winners until the new reply came, perhaps
      // calling somebody present who has left.
      setAnswer({})
    }
  }, [room, name, isAsked])
  return answer
}

/** Whether guests or colleagues have sent files in the chat, which go with the session. */
function useHasReceivedFiles(): boolean {
  const { messages, people } = chatOf(useStudio())
  // Images count like files. Deleted messages and the host's own are left out, as there is nothing
  // in them that the host would still need to download.
  return useLive(messages, (sent) =>
    sent.some(
      (message) =>
        (message.file || message.image) && !message.isDeleted && !isOwnMessage(people.get(), message),
    ),
  )
}

/**
 * With seven names, the first five are shown, followed by "+2"; with exactly five there is no
 * suffix.
 */
const NAMES_SHOWN = 5

/** The names of some people, of whom there may be many. */
const listSome = (names: readonly string[]): string =>
  [
    ...names.slice(0, NAMES_SHOWN),
    ...(names.length > NAMES_SHOWN ? [`+${names.length - NAMES_SHOWN}`] : []),
  ].join(', ')

/** Asks before the webinar or the whole session ends for everybody. */
export default function EndSessionConfirmDialog({
  kind,
  liveAttendeeCount,
  launchShown,
  ...dialog
}: EndSessionProps) {
  const t = useTranslation()
  const studio = useStudio()
  // A negative count is shown as 0, which takes the plural wording below.
  const count = Math.max(0, liveAttendeeCount)
  const { isStream } = useStudioRole()
  const isWebinar = kind === 'webinar'
  // A guest who has won an auction can't be sent a way to pay later, nor one without an address the
  // contract that they have yet to sign. The host must know while they are still there.
  const { winners = [], leaders = [] } = useRoomAnswer('auction:unreached-winners', dialog.isOpen)
  // Asked for a webinar as well, since both kinds of end show unsigned contracts and winners.
  // Leaders and received files are mentioned only when the whole session ends.
  const { unsigned = [] } = useRoomAnswer('meeting-state:contracts-unsigned', dialog.isOpen)
  const isPlanned = useLive(heldEventOf(studio)) !== ''
  const hasReceivedFiles = useHasReceivedFiles()
  // A stream differs from a webinar in wording only; the action on confirming is the same.
  const ofWebinar = isStream
    ? {
        title: t('End stream for everyone?'),
        confirm: t('End Stream'),
        outcome: t(
          'Attendees and speakers will be removed and the stream ends for them. You and your co-hosts stay in the room.',
        ),
      }
    : {
        title: t('End webinar for everyone?'),
        confirm: t('End webinar'),
        outcome: t(
          'Attendees and speakers will be removed and the webinar ends for them. You and your co-hosts stay in the room.',
        ),
      }
  // `launchShown` is handed on as the host saw it, not read anew on confirming. It also decides
  // about the sentence on the event, which appears only for a planned event that had been
  // launched. For an item still up, the advice depends on the leader: somebody present without an
  // address can still be asked to pay, so the auction should end first. With an address, or with
  // the leader gone, the host is told who gets it and for how much, and how to keep it.
  return (
    <QuestionDialog
      {...dialog}
      isDangerous
      icon={isWebinar ? CircleStop : PhoneOff}
      title={isWebinar ? ofWebinar.title : t('End session for everyone?')}
      subject={
        count === 1
          ? t('{count} live attendee right now', { count })
          : t('{count} live attendees right now', { count })
      }
      cancelLabel={t('Cancel')}
      confirmLabel={isWebinar ? ofWebinar.confirm : t('End for all')}
      onConfirm={() => void (isWebinar ? endWebinar : endMeetingForAll)(studio, { launchShown })}
    >
      {isWebinar
        ? ofWebinar.outcome
        : t('Everyone, including co-hosts, will be removed and the room will close.')}
      {isPlanned &&
        launchShown !== null &&
        ` ${t("The event counts as held then, and this session can't start it again.")}`}
      {!isWebinar && hasReceivedFiles && (
        <span className="mt-2 block font-medium text-warning">
          {t(
            'Files that people have sent in the chat are deleted then, unless a recording shows them. Download first what you need.',
          )}
        </span>
      )}
      {!isWebinar &&
        leaders.map(({ name, item, price, hasAddress, isHere }) => (
          <span key={`${name} ${item}`} className="mt-2 block font-medium text-warning">
            {hasAddress || !isHere
              ? t(
                  '{item} is still up: {name} gets it for {amount}. To keep it, take it off the stage first.',
                  {
                    item,
                    name,
                    amount: formatAuctionMoney(price),
                  },
                )
              : t(
                  '{item} is still up, and {name} leads without having left an address. End the auction first, and ask them to press "Pay Now".',
                  { item, name },
                )}
          </span>
        ))}
      {winners.map(({ name, item, isHere }) => (
        <span key={`${name} ${item}`} className="mt-2 block font-medium text-warning">
          {isHere
            ? t(
                '{name} has won {item}, and has neither paid nor left an address. Ask them to press "Pay Now" first.',
                { name, item },
              )
            : t('{name} has won {item}, and is gone without having paid or left an address.', { name, item })}
        </span>
      ))}
      {unsigned.map(({ title, names }) => (
        <span key={title} className="mt-2 block font-medium text-warning">
          {t('{names} can sign {contract} only until then: there is no email address to send it to.', {
            names: listSome(names),
            contract: title,
          })}
        </span>
      ))}
    </QuestionDialog>
  )
}
