/*
 * Renders one message of the assistant in the room's chat: the quoted request, then the text or
 * the card, then the extras. Managers see a card in any status, while others see it once it is no
 * longer pending and until then read its title and text as a plain paragraph. Decisions go to
 * confirm from the live provider.
 */
import { use } from 'react'
import type { OxaMessagePart } from '@protocol/oxa/records'
import type { OxaWorkspaceView } from '@protocol/oxa/workspace'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { confirmCardsOf, oxaChatMessageText, translateOxaLine } from '../../face/oxaLines'
import { OxaMessageExtras, OxaRequestQuote } from '../../face/OxaMessageParts'
import { showOxaWorkspaceView } from '../../workspace/viewMemory'
import { OxaLiveProvider, useOxaState } from '../session/oxaPresence'

/** One of the assistant's messages in a room's chat. Only hosts get the buttons of a card that still waits. */
export function OxaChatMessageBody({ message }: { message: { message: string; oxa: OxaMessagePart } }) {
  const t = useTranslation()
  const { sources, role, confirm } = use(OxaLiveProvider)
  const isManager = useLive(role, ({ canManage }) => canManage)
  // Null without a state or the right to command. The open handler is then not passed on, so its
  // empty-string fallback isn't reached.
  const meetingId = useOxaState((oxa) => (oxa.state && oxa.canCommand ? oxa.meetingId : null))
  const [card] = confirmCardsOf(message.oxa)
  // For a guest, a pending card gives false, and any other status gives true.
  const showsCard = !!card && (isManager || card.status !== 'pending')
  const open = (view: OxaWorkspaceView, id: string | null) => {
    showOxaWorkspaceView(meetingId ?? '', view, id)
    sources.openTab?.()
  }
  return (
    <div className="min-w-0 grow text-sm">
      <OxaRequestQuote request={message.oxa.request} />
      {!showsCard && (
        <p dir="auto" className="whitespace-pre-wrap wrap-anywhere">
          {card && (
            <b className="font-medium">
              {translateOxaLine({ text: card.title ?? '', vars: card.titleVars }, t)}{' '}
            </b>
          )}
          {oxaChatMessageText(message, t)}
        </p>
      )}
      <OxaMessageExtras
        oxa={message.oxa}
        onDecide={showsCard ? confirm : undefined}
        onOpen={meetingId && sources.openTab ? open : undefined}
      />
    </div>
  )
}
