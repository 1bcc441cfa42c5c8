import { createContext, useCallback, useContext } from 'react'
import { useTranslation, type Translate } from '../language/translate'
import { useAuth } from '../session/AuthProvider'
import { type Account, clinicRoomLabel } from './clinicRoomLabel'

/** Whose rooms a screen shows, where they aren't the viewer's: staff and customer then read the same words. */
export const RoomOwner = createContext<Account>(null)

/** The translator for screens that speak of rooms: clinics read "Clinic Rooms". */
export function useRoomTranslation(): Translate {
  const t = useTranslation()
  const { user } = useAuth()
  const owner = useContext(RoomOwner) ?? user
  return useCallback(
    (sentence, values) => {
      const forClinics = clinicRoomLabel(owner, sentence)
      // Where only the plain sentence is translated, the language matters more than the wording.
      const lacksTranslation = t(forClinics) === forClinics && t(sentence) !== sentence
      return t(lacksTranslation ? sentence : forClinics, values)
    },
    [t, owner],
  )
}
