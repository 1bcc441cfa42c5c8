/*
 * Offers to join by phone: a button requests a code, and a card then shows the number and the code
 * with a way to copy them. An availability query decides whether anything is rendered at all. The
 * offer owns the issued code and mounts the card under a key made from the time of issue, so a
 * fresh code gets a fresh card with its own expiry timer. A failed request shows its error below
 * and may take the earlier card away.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, Copy, Phone } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Spinner } from '@/components/ui/Spinner'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { formatPhoneNumber } from '@/lib/forms/fieldChecks'
import { useTranslation } from '@/lib/language/translate'
import { isDialInAvailable, requestPhoneCode, type DialInCaller, type PhoneCode } from './dialInRequests'

/**
 * Expiry is never reset in here, so a new code has to come with a new key. A card that has expired
 * would otherwise stay expired.
 */
function CallDetails({ phoneCode }: { phoneCode: PhoneCode }) {
  const t = useTranslation()
  const [isExpired, setIsExpired] = useState(false)
  const { outcome, copy } = useCopied()
  useEffect(() => {
    // The third argument is handed to the setter, so the timer calls setIsExpired(true) after
    // expiresIn milliseconds.
    const timer = setTimeout(setIsExpired, phoneCode.expiresIn, true)
    return () => clearTimeout(timer)
  }, [phoneCode])
  if (isExpired)
    return (
      <p className="text-center text-sm text-warning">{t('Your code expired. Get a fresh code to join.')}</p>
    )

  const { code } = phoneCode
  const number = formatPhoneNumber(phoneCode.number)
  // The keys are the placeholders with their braces. The capturing group in the split below keeps
  // them as pieces: "Call {number}, then enter {code}." gives "Call ", "{number}", ", then enter
  // ", "{code}" and ".", so a translation may put them in another order.
  const values: Record<string, ReactNode> = {
    '{number}': (
      <a
        key="number"
        href={`tel:${phoneCode.number.replaceAll(/[^\d+]/g, '')}`}
        className="focus-ring rounded-sm font-semibold whitespace-nowrap underline underline-offset-4"
      >
        {number}
      </a>
    ),
    '{code}': (
      <strong key="code" className="font-mono tracking-wider">
        {code}#
      </strong>
    ),
  }
  return (
    <div className="flex animate-rise flex-col items-start gap-3 rounded-xl border bg-card p-4">
      <p>
        {t('Call {number}, then enter {code}.')
          .split(/(\{\w+\})/)
          .map((piece) => values[piece] ?? piece)}
      </p>
      <p className="text-xs text-muted-foreground">
        {t(
          "Your code works for 10 minutes. When you call, you'll join just like any other guest: if the host is admitting guests, you'll wait for them to let you in. Press *6 to mute or unmute when allowed.",
        )}
      </p>
      <Button
        type="button"
        variant="outline"
        size="sm"
        onClick={() => void copy(t('{number}, code {code}#', { number, code }))}
      >
        {outcome === 'copied' ? <Check /> : <Copy />}
        {outcome === 'copied' ? t('Copied') : t('Copy phone details')}
      </Button>
      {outcome === 'failed' && (
        <ErrorText role="alert">{t('Copy is unavailable. The number and code are shown above.')}</ErrorText>
      )}
    </div>
  )
}

function DialInOffer(caller: DialInCaller) {
  const t = useTranslation()
  const [issued, setIssued] = useState<{ phoneCode: PhoneCode; at: number } | null>(null)
  const { channelName, webinarId } = caller
  const { data: isAvailable } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['dial-in', channelName, webinarId],
    queryFn: ({ signal }) => isDialInAvailable(channelName, webinarId, signal),
  })
  const name = caller.name.trim()
  const { run, isBusy, error } = useAction(
    async () => {
      const answer = await requestPhoneCode({ ...caller, name })
      if ('code' in answer) return setIssued({ phoneCode: answer.code, at: performance.now() })
      // A voided code leaves the screen before the error is thrown. After a 503, for example, the
      // earlier card stays next to the error.
      if (!answer.keepsEarlierCode) setIssued(null)
      throw new Error(answer.error)
    },
    { showsErrorInPlace: true },
  )
  // The answer is undefined while the query runs, so the button appears only after a positive one.
  if (!isAvailable) return null

  return (
    <div className="flex flex-col gap-1">
      <Button
        type="button"
        variant="ghost"
        disabled={isBusy || !name}
        aria-busy={isBusy}
        onClick={() => void run()}
      >
        {isBusy ? <Spinner /> : <Phone />}
        {issued ? t('Get a fresh phone code') : t('Join by phone instead')}
      </Button>
      {!name && (
        <p className="text-center text-xs text-muted-foreground">
          {t('Enter your name above to get a phone code.')}
        </p>
      )}
      <div aria-live="polite">{issued && <CallDetails key={issued.at} phoneCode={issued.phoneCode} />}</div>
      {error && (
        <p role="alert" className="text-center text-sm text-destructive">
          {error}
        </p>
      )}
    </div>
  )
}

/**
 * Offers a phone number and a code if the room takes calls. The panel starts anew for another room.
 */
export function PhoneDialInPanel(caller: DialInCaller) {
  // The key joins both ids, so a change of either drops the issued code and the error.
  return caller.channelName ? (
    <DialInOffer key={`${caller.channelName}:${caller.webinarId}`} {...caller} />
  ) : null
}
