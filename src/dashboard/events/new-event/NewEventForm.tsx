/*
 * Shows the form for a new or stored event and saves it. useEventForm owns the draft, the fault
 * check and the save, while NewEventForm lays out the fields and sends each change back as a
 * partial update through set. Whether an event is present decides between creating and editing,
 * for the check, the labels and the repeat fields alike. After a successful save the draft is
 * marked as saved first, and only then does the page change to the host's events.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { useNavigate } from 'react-router'
import type { AnyRecord } from '@protocol/fields'
import { Form } from '@/components/forms/Form'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { ImageField } from '@/dashboard/schedule/fields/ImageField'
import { TitleFields } from '@/dashboard/schedule/fields/meetingFields'
import { WhenFields } from '@/dashboard/schedule/fields/WhenFields'
import { useFormDraft } from '@/dashboard/schedule/form/useFormDraft'
import { StreamDestinationList } from '@/dashboard/schedule/streaming/StreamDestinationList'
import { SCHEDULED_SESSIONS_QUERY_KEY } from '@/dashboard/sessions/useHostScheduledSessions'
import { LandingLayoutChooser } from '@/dashboard/webinars/fields/LandingLayoutChooser'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { toast } from '@/lib/toasts/toast'
import { planningZoneOf } from '@/public/model/webinar/wizardState'
import { DURATION_OPTIONS, eventToForm, newEventDefaults, type NewEventFormState } from './eventFormState'
import { AccessFields, EventTypeChooser, FormSection, RepeatFields } from './eventSections'
import { findEventFault, saveNewEvent } from './saveNewEvent'

/**
 * The platforms offered as destinations for an event's stream.
 */
const EVENT_STREAM_PLATFORMS = ['youtube', 'facebook', 'custom'] as const

function useEventForm(opened: AnyRecord | null) {
  const t = useTranslation()
  const [cache, navigate, { user }] = [useQueryClient(), useNavigate(), useAuth()]
  const { deletedId, find } = useDeletedRecord()
  // Once the opened event is known to be deleted, the form acts as one for a new event: isNew
  // turns true, the repeat fields appear and the next save is handed no event.
  const event = opened?.id === deletedId ? null : opened
  const form = useForm({ firstFocus: 'title' })
  const { values, set, markSaved } = useFormDraft<NewEventFormState>(
    () => (event ? eventToForm(event) : newEventDefaults(planningZoneOf(user))),
    form.clear,
  )
  // Kept in state so that it outlives a failed attempt. If a step after creating fails, the next
  // save passes the record on to saveNewEvent instead of forgetting that it exists.
  const [created, onCreated] = useState<AnyRecord | null>(null)

  function save() {
    const fault = findEventFault(values, { isNew: !event })
    // A fault is reported before anything is sent.
    if (fault) return form.report(fault)
    void form.run(async () => {
      // Calling set does not change the values this closure holds, so the destinations that come
      // back while saving are collected here too. Otherwise markSaved would get the old list and
      // the form would differ from what it takes as saved.
      let saved = values
      await saveNewEvent(values, {
        event,
        created,
        user,
        find,
        onCreated,
        onDestinations(stream_destinations) {
          saved = { ...saved, stream_destinations }
          set({ stream_destinations })
        },
      })
      toast.success(event ? t('Session updated.') : t('Session scheduled.'))
      // Not awaited: leaving the form need not wait for the lists to be read again.
      for (const queryKey of [['events'], SCHEDULED_SESSIONS_QUERY_KEY])
        void cache.invalidateQueries({ queryKey })
      // React would otherwise batch this update, and navigate would start while the form still
      // counts as changed.
      flushSync(() => markSaved(saved))
      // Awaited inside the run, so the form does not finish its run before the navigation call
      // settles.
      await navigate(createPageUrl('UserEvents'))
    })
  }
  return { form, values, set, save, isNew: !event }
}

interface NewEventFormProps {
  /**
   * Null for a new event. A stored one must be loaded before the form mounts, because the draft
   * takes its starting values from it.
   */
  event: AnyRecord | null
  /** Why another date can't reopen the event; empty if it can still take place. */
  closed?: string
}

/** The form of a new event, or of the one that is given. */
export function NewEventForm({ event, closed = '' }: NewEventFormProps) {
  const t = useTranslation()
  const { form, values, set, save, isNew } = useEventForm(event)
  // The event calls its title "name", while TitleFields works with "title", so the two are mapped
  // in both directions. Its changes may hold just one field: with ?? a missing one keeps its
  // value, yet a title cleared to an empty string is still taken over.
  const { name: title, description, event_type, stream_destinations } = values
  // Choosing another type sets event_type alone. Destinations entered for a live stream are hidden
  // then, not cleared, and show again when the type is chosen again.
  return (
    <Form form={form} onSubmit={save}>
      {closed && <Alert severity="warning">{t(closed)}</Alert>}
      <div className="divide-y rounded-2xl border bg-card">
        <FormSection title={t('What is it, and when?')}>
          <EventTypeChooser value={event_type} onChange={(chosen) => set({ event_type: chosen })} />
          <TitleFields
            form={form}
            values={{ title, description, session_type: event_type }}
            set={(changes) =>
              set({ name: changes.title ?? title, description: changes.description ?? description })
            }
          />
          <WhenFields
            form={form}
            presets={DURATION_OPTIONS}
            value={{
              day: values.date,
              time: values.start_time,
              minutes: values.duration,
              zone: values.timezone,
            }}
            onChange={({ day, time, minutes, zone }) =>
              set({ date: day, start_time: time, duration: minutes, timezone: zone })
            }
          />
          {isNew && <RepeatFields values={values} set={set} />}
        </FormSection>
        {event_type === 'live_stream' && (
          <FormSection title={t('Destinations')}>
            {stream_destinations.length === 0 && (
              <p className="text-sm text-muted-foreground">
                {t('People watch the stream on its event page. Add a destination to show it elsewhere, too.')}
              </p>
            )}
            <StreamDestinationList
              destinations={stream_destinations}
              platforms={EVENT_STREAM_PLATFORMS}
              onChange={(list) => set({ stream_destinations: list })}
            />
          </FormSection>
        )}
        <FormSection title={t('Who gets a seat?')}>
          <AccessFields values={values} set={set} />
        </FormSection>
        <FormSection title={t('Landing page')}>
          <LandingLayoutChooser value={values.layout_type} onChange={(layout_type) => set({ layout_type })} />
          <ImageField
            kind="hero"
            label={t('Cover image')}
            value={values.cover_image_url}
            onChange={(cover_image_url) => set({ cover_image_url })}
          />
        </FormSection>
      </div>
      <Button size="lg" className="sm:self-end" disabled={form.isBusy}>
        {form.isBusy && <Spinner />}
        {isNew ? t('Schedule event') : t('Save Changes')}
      </Button>
    </Form>
  )
}
