import { useCallback } from 'react'
import { useTranslation, type Translate } from '../language/translate'
import { useAuth } from '../session/AuthProvider'
import { clinicRoomLabel } from './clinicRoomLabel'

/** The translator for screens that speak of rooms: clinics read "Clinic Rooms". */
export function useRoomTranslation(): Translate {
  const t = useTranslation()
  const { user } = useAuth()
  return useCallback(
    (sentence, values) => {
      const forClinics = clinicRoomLabel(user, sentence)
      // Where only the plain sentence is translated, the language matters more than the wording.
      const lacksTranslation = t(forClinics) === forClinics && t(sentence) !== sentence
      return t(lacksTranslation ? sentence : forClinics, values)
    },
    [t, user],
  )
}
