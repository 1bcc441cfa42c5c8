/*
 * Tells a signer why a link no longer opens the contract, and offers to ask the sender for a new
 * one where that is allowed. The screen derives expired or replaced from the link's expiry time,
 * then leaves the request to `NewLinkRequest`. Both work purely from `recovery`; a press calls
 * `onRequest`, and the result comes back as a changed `recovery.request` or `link.requestedAt`.
 */
import { CalendarX, Link2Off } from 'lucide-react'
import { isContractExpired } from '@protocol/contracts/expiry'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { fillSentence } from '@/lib/language/fillSentence'
import { text, useTranslation } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { NoticeLine } from '../page/NoticeLine'
import { CardText, MessageCard, Named } from '../page/SigningShell'
import type { RecoveryContent } from '../session/signingState'

const NOT_CONFIRMED = { message: text('Your request could not be confirmed. Try again.'), isAlert: true }

interface LinkRecoveryScreenProps {
  recovery: RecoveryContent
  onRequest: () => void
}

function NewLinkRequest({ recovery: { link, request }, onRequest }: LinkRecoveryScreenProps) {
  const t = useTranslation()
  const name = link.senderName
  // Checked before `canRequest`: a request already made is reported whether or not another is
  // allowed. 'sent' confirms the one just made; any other status shows the date of the recorded
  // one.
  if (link.requestedAt) {
    const message =
      request === 'sent'
        ? { text: text('Request sent. {name} can now email you a new link.'), vars: { name } }
        : {
            text: text('You already requested a new link on {date}.'),
            vars: { date: formatDayTime(link.requestedAt) },
          }
    return <NoticeLine notice={{ message }} className="w-full" />
  }
  if (!link.canRequest) return <p>{t('This old link stays closed. Use the newest email from the sender.')}</p>
  // The button is only marked as disabled, so it keeps the focus while sending. After 'failed' it
  // is ready again, with the alert below it.
  const isSending = request === 'sending'
  return (
    <>
      <Button size="lg" className="w-full" aria-disabled={isSending} onClick={onRequest}>
        {isSending && <Spinner />}
        {isSending ? t('Sending request…') : t('Request a new link')}
      </Button>
      <p className="-mt-2 wrap-anywhere text-muted-foreground">
        {t('{name} is notified and can email you a new link.', { name })}
      </p>
      {request === 'failed' && <NoticeLine notice={NOT_CONFIRMED} className="w-full" />}
    </>
  )
}

/** What a link shows that has expired or been replaced. */
export function LinkRecoveryScreen(props: LinkRecoveryScreenProps) {
  const t = useTranslation()
  const { contractName, senderName, expiresAt } = props.recovery.link
  // Null covers both a link without an expiry time and one whose time has not come: with
  // `expiresAt` tomorrow, the screen says replaced. Icon, title and sentence all follow this one
  // value, so they cannot disagree.
  const expiredOn = expiresAt && isContractExpired(expiresAt, serverNow()) ? formatDayTime(expiresAt) : null
  // The second sentence has no {date}, so the null passed for it below is not used.
  const sentence = expiredOn
    ? t('The link to sign {contract} from {name} expired on {date}.')
    : t('The link to sign {contract} from {name} has been replaced.')
  return (
    <MessageCard
      takesFocus
      icon={expiredOn ? CalendarX : Link2Off}
      title={expiredOn ? t('This link has expired') : t('This link has been replaced')}
    >
      <CardText>
        {fillSentence(sentence, {
          contract: <Named>{contractName}</Named>,
          name: senderName,
          date: expiredOn,
        })}
      </CardText>
      <NewLinkRequest {...props} />
    </MessageCard>
  )
}
