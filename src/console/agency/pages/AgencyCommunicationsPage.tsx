/*
 * Lets an agency write a message to its members, previews it as it is typed and lists what was
 * sent. The page works out the possible audiences and holds one composer, whose message both the
 * form and the preview read. The composer ties the typed choice to an audience that exists, and
 * its recipient count decides whether sending is possible. After a send, the server's answer
 * replaces the cached list, the form is emptied and the number of recipients is reported. A failed
 * send leaves the text in place.
 */
import { type LucideIcon, Megaphone, Send, TriangleAlert, UserCheck, Users, UserX } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { type AgencyAudience, type AgencyCommunications, MESSAGE_LENGTHS } from '@protocol/partners/agency'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { TextField } from '@/components/ui/TextField'
import { audiencesOf, memberIdOf, segmentOf } from '@/lib/agency/agencyAudiences'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useAgencyCache, useAgencyQuery } from '../agencyQueries'
import type { AgencyPageProps } from '../agencyTabs'
import { formatAgencyDateTime } from '../records/agencyFormats'
import {
  AgencyButton,
  AgencyPageHeader,
  AgencySection,
  EmptyLine,
  QueryNotice,
  SuccessLine,
  TwoLines,
} from '../shell/pageParts'

/**
 * The keys are also the type of Message.messageType, so a new kind of message starts here. The
 * form, the preview and the sent list each look up a message's label and colors by that key.
 */
const MESSAGE_TYPES = {
  announcement: {
    label: text('Announcement'),
    icon: Megaphone,
    edge: 'border-t-primary',
    ink: 'text-primary',
  },
  alert: { label: text('Alert'), icon: TriangleAlert, edge: 'border-t-destructive', ink: 'text-destructive' },
}
/**
 * Icons for two segments only. Any other key, such as 'all' or that of a single member, gets the
 * general one.
 */
const AUDIENCE_ICONS: Record<string, LucideIcon> = { active: UserCheck, suspended: UserX }
/**
 * The highlight hangs on aria-pressed, so what is seen and what a screen reader announces come
 * from the same attribute.
 */
const CHOSEN = 'aria-pressed:border-primary aria-pressed:bg-primary/12'

interface Message {
  audience: string
  messageType: keyof typeof MESSAGE_TYPES
  subject: string
  body: string
}

/**
 * One recipient has a sentence of its own; 0 uses the plural.
 */
const recipients = (t: Translate, count: number) =>
  count === 1 ? t('1 recipient') : t('{count} recipients', { count })

function useComposer(audiences: readonly AgencyAudience[], memberId: string) {
  const t = useTranslation()
  const cache = useAgencyCache()
  // The member from the address counts on the first render only, as useState ignores its initial
  // value afterwards. From then on the user's choice decides.
  const [typed, setTyped] = useState<Message>({
    audience: memberId ? segmentOf(memberId) : 'all',
    messageType: 'announcement',
    subject: '',
    body: '',
  })
  // Only the body counts as work that could be lost. Spaces and line breaks alone don't.
  useUnsavedWork(typed.body.trim() !== '')
  const [note, setNote] = useState('')
  // A message to one member must not go to everybody when that member is gone.
  const [fallback] = memberIdOf(typed.audience) ? [] : audiences
  // The segment whose count is shown is the one that gets the message.
  const { key = '', recipientCount: count = 0 } =
    audiences.find((one) => one.key === typed.audience) ?? fallback ?? {}
  // The key comes from the audience that was found, not from what was chosen. If a chosen segment
  // is no longer listed, the first audience takes over, and its button, count and message agree.
  // If a chosen member is gone there is no fallback: the count is 0 and sending stays disabled.
  const message = { ...typed, audience: key }
  // Merges into the latest state instead of the one from this render, so two edits in a row, such
  // as those in clear() and a keystroke, don't undo each other.
  const edit = (changes: Partial<Message>) => setTyped((before) => ({ ...before, ...changes }))
  // When the same message is sent again after a failure, it goes out under the same idempotency
  // key, so the server can tell a repeat from a second message.
  const sendOnce = useSendOnce<Message, AgencyCommunications>(
    'agency-message',
    agencyApi.sendCommunication,
    () => cache.refresh('communications'),
  )
  // Audience and message type are left as they are, so another message to the same people needs no
  // new choice.
  function clear() {
    edit({ subject: '', body: '' })
    setNote('')
  }
  // If the request fails, the lines after it don't run: the subject and the body stay for another
  // attempt, and the error is shown above the buttons.
  const send = useAction(
    async () => {
      setNote('')
      const answer = await sendOnce(message)
      // The answer is the full, new state of this tab, so the sent list is up to date without
      // another request. The overview and the activity log change as well but aren't part of the
      // answer, so they are asked for again, and nothing waits for them.
      cache.set('communications', answer)
      void cache.refresh('overview', 'activity-log')
      // This also empties the note, so it has to come before the new one is set.
      clear()
      // Members may have joined or left since the page has counted them.
      const sentTo = answer.messages[0]?.recipientCount ?? count
      // The number is the one the server reports for the first message of its answer. If the page
      // had counted 5 and the server reports 1, the note says 1. The page's own count is used only
      // when the answer lists no message.
      setNote(sentTo === 1 ? t('Sent to 1 recipient.') : t('Sent to {count} recipients.', { count: sentTo }))
    },
    { showsErrorInPlace: true },
  )
  // Text of spaces alone doesn't count, nor does an audience without recipients. The busy check
  // keeps a second click from sending again while the first request runs.
  const canSend = Boolean(message.subject.trim() && message.body.trim()) && count > 0 && !send.isBusy
  return { message, note, edit, clear, send, canSend }
}

/**
 * Holds no state of its own; each change goes through the composer's edit, so the preview follows
 * at once. While a message is being sent, its two text fields are read-only, so what is on screen
 * stays what was sent.
 */
function NewMessage({
  audiences,
  composer,
}: {
  audiences: readonly AgencyAudience[]
  composer: ReturnType<typeof useComposer>
}) {
  const t = useRoomTranslation()
  const { message, note, edit, clear, send, canSend } = composer
  return (
    <AgencySection title={t('New Message')}>
      <fieldset className="grid gap-2 @xl:grid-cols-3">
        <legend className="mb-2 text-sm font-medium">{t('Send To')}</legend>
        {audiences.map(({ key, label, recipientCount }) => (
          <AgencyButton
            key={key}
            wrap
            icon={AUDIENCE_ICONS[key] ?? Users}
            className={cn(CHOSEN, 'justify-start px-3 text-left')}
            aria-pressed={key === message.audience}
            onClick={() => edit({ audience: key })}
          >
            <TwoLines first={t(label)} second={recipients(t, recipientCount)} />
          </AgencyButton>
        ))}
      </fieldset>
      <p className="text-xs text-muted-foreground">
        {t('Messages go to members who have an account, and not to you.')}
      </p>
      <div className="flex gap-2">
        {(['announcement', 'alert'] as const).map((messageType) => (
          <AgencyButton
            key={messageType}
            size="sm"
            icon={MESSAGE_TYPES[messageType].icon}
            className={CHOSEN}
            aria-pressed={messageType === message.messageType}
            onClick={() => edit({ messageType })}
          >
            {t(MESSAGE_TYPES[messageType].label)}
          </AgencyButton>
        ))}
      </div>
      <TextField
        label={t('Subject')}
        placeholder={t('e.g. Important update about your room')}
        maxLength={MESSAGE_LENGTHS.subject}
        readOnly={send.isBusy}
        value={message.subject}
        onChange={(subject) => edit({ subject })}
      />
      <Field label={t('Message')}>
        {(field) => (
          <Textarea
            {...field}
            className="min-h-44"
            placeholder={t('Write your message here...')}
            maxLength={MESSAGE_LENGTHS.body}
            readOnly={send.isBusy}
            value={message.body}
            onChange={(event) => edit({ body: event.target.value })}
          />
        )}
      </Field>
      {send.error && <Alert>{send.error}</Alert>}
      <SuccessLine>{note}</SuccessLine>
      <div className="flex gap-2">
        <AgencyButton variant="default" icon={Send} disabled={!canSend} onClick={() => void send.run()}>
          {send.isBusy ? t('Sending...') : t('Send Message')}
        </AgencyButton>
        <AgencyButton disabled={send.isBusy || !(message.subject || message.body)} onClick={clear}>
          {t('Clear')}
        </AgencyButton>
      </div>
    </AgencySection>
  )
}

/**
 * Placeholders stand in for a subject or body that is blank after trimming, so the card keeps its
 * shape before anything is typed.
 */
function MessagePreview({ message, sender }: { message: Message; sender: string }) {
  const t = useTranslation()
  const { label, edge, ink } = MESSAGE_TYPES[message.messageType]
  return (
    <AgencySection title={t('Message Preview')}>
      <div
        className={cn(
          'flex flex-col gap-2 rounded-lg border border-t-4 bg-background p-4 wrap-anywhere',
          edge,
        )}
      >
        <p className={cn('text-xs font-semibold tracking-wider uppercase', ink)}>{t(label)}</p>
        <p className="font-semibold">{message.subject.trim() || t('Your subject will appear here')}</p>
        <p className="max-h-64 overflow-y-auto text-sm whitespace-pre-line text-muted-foreground">
          {message.body.trim() || t('Your message will appear here...')}
        </p>
        <p className="mt-2 border-t pt-3 text-xs text-muted-foreground">
          {t('Powered by')} {sender}
        </p>
      </div>
    </AgencySection>
  )
}

/**
 * The badge prefers the server's total, which can be higher than the number of messages listed.
 * Without it, the listed ones are counted.
 */
function SentMessages({ messages, counts }: AgencyCommunications) {
  const t = useTranslation()
  return (
    <AgencySection
      title={t('Sent Messages')}
      aside={
        <Badge variant="secondary">
          {t('{count} sent', { count: counts?.totalSent ?? messages.length })}
        </Badge>
      }
    >
      {messages.length === 0 && <EmptyLine>{t('No messages sent yet.')}</EmptyLine>}
      <ul className="divide-y text-sm empty:hidden">
        {messages.map(({ id, subject, audienceLabel, recipientCount, messageType, sentAt }) => (
          <li key={id} className="flex justify-between gap-3 py-3">
            <TwoLines first={subject} second={`${t(audienceLabel)} - ${recipients(t, recipientCount)}`} />
            <span className="shrink-0 text-right text-xs leading-5 text-muted-foreground">
              <span className={cn('block', MESSAGE_TYPES[messageType].ink)}>
                {t(MESSAGE_TYPES[messageType].label)}
              </span>
              {formatAgencyDateTime(sentAt)}
            </span>
          </li>
        ))}
      </ul>
    </AgencySection>
  )
}

export default function AgencyCommunicationsPage({ overview }: AgencyPageProps) {
  const t = useTranslation()
  const query = useAgencyQuery('communications')
  const [address] = useSearchParams()
  // The server's segments are used once they have arrived and aren't empty. Until then, and when
  // the query fails, they are derived from the overview's members, so a message can be written
  // without waiting.
  const segments = query.data?.audiences.length ? query.data.audiences : audiencesOf(overview.members)
  const memberId = address.get('member') ?? ''
  // Keeps only the entry whose key names a member, such as 'member:m1'. The general segments are
  // dropped here because the line above already supplies them.
  const one = audiencesOf(overview.members, memberId).filter(({ key }) => memberIdOf(key))
  // The single member goes first, so the button that the address has preselected is at the front.
  const audiences = [...one, ...segments]
  // The composer lives in the page and not in the form, because the preview beside the form shows
  // the same message.
  const composer = useComposer(audiences, memberId)
  return (
    <>
      <AgencyPageHeader
        eyebrow={t('Communications')}
        title={t('Member Communications')}
        subtitle={t('Send messages and announcements to your members.')}
      />
      <QueryNotice
        query={query}
        loading={{
          title: t('Loading communications'),
          message: t('Fetching audience counts and recent messages.'),
        }}
        failed={{ title: t('Communications unavailable'), message: t('Could not load communications.') }}
      />
      <div className="grid items-start gap-6 @4xl:grid-cols-[8fr_5fr]">
        <NewMessage audiences={audiences} composer={composer} />
        <div className="flex min-w-0 flex-col gap-6">
          <MessagePreview message={composer.message} sender={overview.agency?.name || PRODUCT_NAME} />
          {query.data && <SentMessages {...query.data} />}
        </div>
      </div>
    </>
  )
}
