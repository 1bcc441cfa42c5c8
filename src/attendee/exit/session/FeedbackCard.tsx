/*
 * Collects a star rating and an optional comment about the session and sends them once. Picking a
 * star sets the rating, which brings up the comment form. Submitting goes through the form's
 * runner and the send-once hook to the request. When that succeeds, the card changes to a
 * thank-you for as long as it is mounted.
 */
import { CircleCheck, Star } from 'lucide-react'
import { useState } from 'react'
import { type KeyHeader, useSendOnce } from '@/components/actions/useSendOnce'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { clearExitFeedbackName, getExitFeedbackName } from '@/entry/links/exit/exitFeedbackName'
import { requestJson } from '@/lib/api/requestJson'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ExitCard } from '../ExitCard'
import { storedUserName, type ExitParams } from '../exitParams'

/**
 * Counted in characters and enforced by the input only. The request doesn't check the length
 * again.
 */
const LONGEST_COMMENT = 2_000

/**
 * Checks the input, posts it and then forgets the name that was kept for the feedback. A missing
 * rating or room throws a translated message before anything is sent.
 */
async function submitExitFeedback(
  { roomId, meetingId, sessionId, participantName }: ExitParams,
  { rating, comment }: { rating: number; comment: string },
  headers: KeyHeader,
) {
  // Zero means that no star was chosen. The form isn't rendered at zero, so this guards the
  // request itself.
  if (rating === 0) throw new Error(text('Choose a rating before submitting feedback.'))
  if (!roomId)
    throw new Error(text('Feedback submission requires a live session link before it can be saved.'))
  // Sent without a token or cookies, so the body has to say who is speaking. The stored user name
  // comes first, then the name kept for this room, then the one from the exit link. Empty meeting
  // and session ids become undefined, which JSON leaves out.
  await requestJson('/meeting/submit-feedback', {
    method: 'POST',
    headers,
    token: null,
    credentials: 'omit',
    failsOn: 'refusal',
    fallbackText: text('Feedback could not be saved.'),
    body: {
      roomId,
      meetingId: meetingId || undefined,
      sessionId: sessionId || undefined,
      name: storedUserName() || getExitFeedbackName(roomId) || participantName,
      feedback: comment.trim(),
      meetingExperience: String(rating),
    },
  })
  // Comes after the awaited request on purpose: if that fails, the name is still there for the
  // next try.
  clearExitFeedbackName(roomId)
}

/** Asks for one to five stars, and then for a comment. */
export function FeedbackCard({ params }: { params: ExitParams }) {
  const t = useTranslation()
  const form = useForm()
  // Zero until a star is pressed; after that one to five.
  const [rating, setRating] = useState(0)
  const [isSaved, setIsSaved] = useState(false)
  // The hook supplies the headers that go with the request. The input type is taken from
  // submitExitFeedback, so the two can't drift apart.
  const send = useSendOnce(
    'feedback',
    (input: Parameters<typeof submitExitFeedback>[1], headers) => submitExitFeedback(params, input, headers),
    () => undefined,
  )
  if (isSaved) {
    return (
      <ExitCard id="session-feedback" title={t('Thank you!')}>
        <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
          <CircleCheck aria-hidden className="size-4 text-success" />
          {t('Your feedback was saved.')}
        </p>
      </ExitCard>
    )
  }
  const submit = async () => {
    // If sending fails, the next line isn't reached: the card keeps its form, and the error goes
    // on to form.run.
    await send({ rating, comment: form.read('comment') })
    setIsSaved(true)
  }
  const commentLabel = t("Anything else you'd like to share? (optional)")
  return (
    <ExitCard id="session-feedback" title={t('How was your experience?')}>
      <Stars
        rating={rating}
        onRate={(stars) => {
          setRating(stars)
          form.clear()
        }}
      />
      {rating > 0 && (
        <Form
          form={form}
          className="w-full gap-2 text-left motion-safe:animate-rise"
          onSubmit={() => void form.run(submit)}
        >
          <div className="flex gap-2 max-sm:flex-col">
            <Input
              name="comment"
              autoComplete="off"
              maxLength={LONGEST_COMMENT}
              aria-label={commentLabel}
              placeholder={commentLabel}
              className="max-sm:placeholder:text-xs"
            />
            <Button type="submit" variant="outline" disabled={form.isBusy}>
              {t(form.isBusy ? 'Saving feedback...' : 'Submit feedback')}
            </Button>
          </div>
        </Form>
      )}
    </ExitCard>
  )
}

/**
 * Five toggle buttons. The rating belongs to the card, and only the preview under the pointer is
 * kept here.
 */
function Stars({ rating, onRate }: { rating: number; onRate: (stars: number) => void }) {
  const t = useTranslation()
  // Zero means that no star is hovered, and then the rating decides the fill. With a rating of 2
  // and the pointer on star 4, four stars are filled; when the pointer leaves the row, it is two
  // again. The preview doesn't touch aria-pressed, which follows the rating alone.
  const [hovered, setHovered] = useState(0)
  return (
    <div className="flex" onPointerLeave={() => setHovered(0)}>
      {[1, 2, 3, 4, 5].map((count) => (
        <button
          key={count}
          type="button"
          aria-label={count === 1 ? t('Rate 1 star') : t('Rate {count} stars', { count })}
          aria-pressed={count === rating}
          className="focus-ring grid size-11 place-items-center rounded-lg transition-transform motion-safe:hover:scale-110"
          onPointerEnter={() => setHovered(count)}
          onClick={() => onRate(count)}
        >
          <Star
            aria-hidden
            strokeWidth={1.5}
            className={cn(
              'size-7 transition-colors',
              count <= (hovered || rating) ? 'fill-warning text-warning' : 'text-muted-foreground',
            )}
          />
        </button>
      ))}
    </div>
  )
}
