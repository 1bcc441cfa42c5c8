import { useForm, type FormState } from '@/components/forms/useForm'
import type { RawErrorMessage } from '@/lib/language/errorText'
import { isHumanVerificationError } from '../human-verification/HumanVerificationError'

/** The form of a door. It keeps quiet about the human check, which says beside the button what is wrong. */
export const useDoorForm = (firstMessage: RawErrorMessage = null): FormState =>
  useForm({ firstMessage, isToldElsewhere: isHumanVerificationError })
