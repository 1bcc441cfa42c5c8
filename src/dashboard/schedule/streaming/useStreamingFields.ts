import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef } from 'react'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { requestJson } from '@/lib/api/requestJson'
import type { MeetingForm } from '../form/meetingForm'
import type { FieldsProps } from '../form/useFormDraft'
import { useSavedDestinations } from './streamDestinations'
import { saveEnteredDestinations, type StreamingSettings, withSavedCredentials } from './streamingSettings'

/** The streaming options of a session's form. A new live stream starts with the host's saved credentials. */
export function useStreamingFields(
  {
    values: { session_type, streaming_settings: values },
    set: setForm,
  }: FieldsProps<Pick<MeetingForm, 'session_type' | 'streaming_settings'>>,
  { isNew }: { isNew: boolean },
) {
  const isStream = session_type === 'live_stream'
  const saved = useSavedDestinations(isStream)
  // An uploaded thumbnail arrives late: other fields may have changed by then.
  const newest = useRef(values)
  useEffect(() => void (newest.current = values))
  const set = (changes: Partial<StreamingSettings>) =>
    setForm({ streaming_settings: { ...newest.current, ...changes } })

  const takeOver = useEffectEvent((credentials: unknown) => {
    const entered = withSavedCredentials(values.entered, credentials)
    if (entered.length > values.entered.length) set({ entered })
  })
  // If they can't be read, the host types the keys.
  const { data: found } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['streaming-credentials'],
    queryFn: ({ signal }) => requestJson('/streaming/credentials', { signal }),
    enabled: isNew && isStream,
  })
  useEffect(() => takeOver(found?.credentials), [found])

  return { values, set, saved, saveDestinations: () => saveEnteredDestinations(values, saved, set) }
}
