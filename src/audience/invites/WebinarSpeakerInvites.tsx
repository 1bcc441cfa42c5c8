/*
 * Lets the host of a webinar add speakers, copy each one's personal link and remove them again.
 * WebinarSpeakerInvites checks the form and passes name and email to add from useSpeakers, which
 * saves them on the server and then writes the answer straight into the query cache that feeds the
 * list. SpeakerRow shows one entry and reports a removal back through onRemove, which takes the
 * same way through server and cache. The last saved answer is kept beside the cache, and drives
 * both the confirmation text and the highlighted row.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { isEmailAddress } from '@protocol/emailAddress'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { toast } from '@/lib/toasts/toast'
import {
  addSpeaker,
  loadSpeakers,
  removeSpeaker,
  SPEAKER_ERRORS,
  type WebinarSpeaker,
} from './webinarSpeakers'

/**
 * Exported because GuestInviteDialog tells of a failed copy in the same words.
 */
export const COPY_FAILED = text('Could not copy the link. Long-press it to copy manually.')

const SAVED = text('Saved. {name} is a speaker now. Send them this link yourself.')
const EXISTED = text('{name} was already a speaker. Here’s their link again. Send it to them yourself.')

interface SpeakerRowProps {
  speaker: WebinarSpeaker
  index: number
  isJustSaved: boolean
  onRemove: () => Promise<void>
}

function SpeakerRow({ speaker: { name, email, link }, index, isJustSaved, onRemove }: SpeakerRowProps) {
  const t = useTranslation()
  // Gets the row's place in the list, which shifts when a speaker is put on top or one above is
  // removed. While it answers true, the remove button is disabled.
  const hasJustMoved = useHasJustMoved(index)
  const [isRemoving, setIsRemoving] = useState(false)
  const [mustCopyByHand, setMustCopyByHand] = useState(false)
  const remove = () => {
    setIsRemoving(true)
    // Runs after a failure too, so that the button works again for another attempt. After a
    // success the row leaves the list anyway, since remove takes the speaker out of the cache.
    void onRemove().finally(() => setIsRemoving(false))
  }
  const noteCopy = (isCopied: boolean) => {
    // A failed copy unfolds the whole link as selectable text under the row; the next copy that
    // succeeds folds it away again.
    setMustCopyByHand(!isCopied)
    if (!isCopied) toast.error(t(COPY_FAILED))
  }
  return (
    <li
      className={cn(
        'flex flex-wrap items-center gap-x-1 gap-y-2 rounded-xl border bg-card py-2 pr-2 pl-3',
        isJustSaved && 'border-primary bg-primary/10',
      )}
    >
      <div className="mr-2 min-w-0 flex-1">
        <p className="truncate text-sm font-medium">{name}</p>
        <p className="truncate text-xs text-muted-foreground">{email}</p>
      </div>
      <CopyButton
        size="sm"
        value={link}
        label={t('Copy link')}
        aria-label={t('Copy {name}’s speaker link', { name })}
        onOutcome={noteCopy}
      />
      <Button
        variant="ghost"
        size="icon"
        className="text-muted-foreground hover:text-destructive"
        aria-label={t('Remove {name} as a speaker', { name })}
        disabled={isRemoving || hasJustMoved}
        onClick={remove}
      >
        <Trash2 aria-hidden />
      </Button>
      {mustCopyByHand && <p className="w-full text-xs wrap-anywhere select-all">{link}</p>}
    </li>
  )
}

/** The speakers, newest first, and what the last save answered. */
function useSpeakers(webinarId: string) {
  const t = useTranslation()
  const cache = useQueryClient()
  // Holds the webinar's id so that the lists of two webinars stay apart in the cache. The query
  // and showInstead must use the same key, or changes would not reach the screen.
  const queryKey = ['webinar-speakers', webinarId]
  const query = useQuery({
    ...ASKED_ONCE,
    queryKey,
    // The signal lets the query library abort the request when its result is no longer wanted.
    queryFn: ({ signal }) => loadSpeakers(webinarId, signal),
  })
  // Null until the first save, and again once the speaker it tells of has been removed.
  const [saved, setSaved] = useState<{ speaker: WebinarSpeaker; existed: boolean } | null>(null)
  // Takes the speaker out of the cached list by id and puts `first` in front. With [b, a] in the
  // cache, saving a again gives [a, b] without a duplicate, and removing a with an empty `first`
  // gives [b]. A cache without data counts as an empty list.
  const showInstead = ({ id }: WebinarSpeaker, first: WebinarSpeaker[]) =>
    cache.setQueryData<WebinarSpeaker[]>(queryKey, (before = []) => [
      ...first,
      ...before.filter((one) => one.id !== id),
    ])

  const add = async (name: string, email: string) => {
    // If this throws, neither the cache nor the confirmation changes, and the error goes on to the
    // form.run call in submit.
    const answer = await addSpeaker(webinarId, { name, email })
    showInstead(answer.speaker, [answer.speaker])
    setSaved(answer)
    // The list that is shown now lacks all others, and one that is on its way may lack the new speaker.
    if (!query.data) void query.refetch()
  }
  const remove = async (speaker: WebinarSpeaker) => {
    const { name } = speaker
    // The row goes only after the server has confirmed. removeSpeaker answers false instead of
    // rejecting, so a failure ends in the toast below and the list stays as it was.
    if (await removeSpeaker(webinarId, speaker)) {
      showInstead(speaker, [])
      // Clears the confirmation only if it speaks of this speaker. The updater form is needed
      // because another save may have finished while the removal was on its way.
      setSaved((before) => (before?.speaker.id === speaker.id ? null : before))
      toast.success(t('{name} is no longer a speaker. Their link doesn’t work any more.', { name }))
    } else toast.error(t('Couldn’t remove {name}. Try again.', { name }))
  }
  // The list is empty while it loads and also when loading failed; only `error` tells these two
  // apart.
  return { speakers: query.data ?? [], error: query.error, saved, add, remove }
}

/** Makes and withdraws the personal links that bring a webinar's speakers on stage. */
export function WebinarSpeakerInvites({ webinarId }: { webinarId: string }) {
  const t = useTranslation()
  const form = useForm()
  const { speakers, error, saved, add, remove } = useSpeakers(webinarId)
  const submit = () => {
    // Trimming comes before the checks, so a name of nothing but spaces counts as missing and
    // stray spaces around an address do no harm.
    const [name, email] = [form.read('name').trim(), form.read('email').trim()]
    if (!name || !isEmailAddress(email)) {
      form.report({ message: SPEAKER_ERRORS.details })
      // The first field that is wrong gets the focus: with both fields empty that is the name, and
      // with a name present it can only be the email.
      form.focus(name ? 'email' : 'name')
      return
    }
    // The fields are emptied only once add has succeeded, so after a failed save the host does not
    // have to type them again.
    void form.run(() => add(name, email).then(() => form.empty('name', 'email')))
  }
  // The alert at the top is for a failed load of the list. A failed save does not show up in
  // `error`, because it rejects inside form.run.
  return (
    <section className="grid grid-cols-1 gap-3 border-t pt-5">
      <header>
        <h3 className="text-sm font-semibold">{t('Invite a speaker')}</h3>
        <p className="mt-1 text-xs text-muted-foreground">
          {t(
            'Each speaker gets their own link. It brings them on stage, before the start and while you’re live. It works for them only.',
          )}
        </p>
      </header>
      {error && <Alert>{t(error.message)}</Alert>}
      <Form form={form} onSubmit={submit} className="gap-2">
        <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">
          <Input
            name="name"
            aria-label={t('Speaker name')}
            placeholder={t('Speaker name')}
            autoComplete="off"
            maxLength={100}
          />
          <Input
            name="email"
            type="email"
            aria-label={t('Speaker email')}
            placeholder={t('Speaker email')}
            autoComplete="off"
          />
        </div>
        <Button type="submit" disabled={form.isBusy}>
          {form.isBusy ? t('Saving…') : t('Create speaker link')}
        </Button>
      </Form>
      <p role="status" className="text-sm text-success wrap-anywhere empty:hidden">
        {saved && t(saved.existed ? EXISTED : SAVED, { name: saved.speaker.name })}
      </p>
      {speakers.length > 0 && (
        <ul aria-label={t('Speakers')} className="grid grid-cols-1 gap-2">
          {speakers.map((speaker, index) => (
            <SpeakerRow
              key={speaker.id}
              speaker={speaker}
              index={index}
              isJustSaved={speaker.id === saved?.speaker.id}
              onRemove={() => remove(speaker)}
            />
          ))}
        </ul>
      )}
    </section>
  )
}
