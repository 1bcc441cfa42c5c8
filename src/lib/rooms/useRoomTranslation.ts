import { createContext, useCallback, useContext } from 'react'
import { useTranslation, type Translate } from '../language/translate'
import { useAuth } from '../session/AuthProvider'
import { type Account, clinicRoomLabel } from './clinicRoomLabel'

/** Whose rooms a screen shows, if not the viewer's: staff read the same words as the customer. */
export const RoomOwner = createContext<Account>(null)

/** The translator for screens that speak of rooms: clinics read "Clinic Rooms". */
export function useRoomTranslation(): Translate {
  const t = useTranslation()
  const { user } = useAuth()
  const owner = useContext(RoomOwner) ?? user
  return useCallback(
    (sentence, values) => {
      const forClinics = clinicRoomLabel(owner, sentence)
      // Without a translation of the clinics' wording, the usual wording is better than English.
      const lacksTranslation = t(forClinics) === forClinics && t(sentence) !== sentence
      return t(lacksTranslation ? sentence : forClinics, values)
    },
    [t, owner],
  )
}
