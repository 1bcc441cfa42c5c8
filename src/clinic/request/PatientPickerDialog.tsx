/*
 * Shows the people in the call as radio buttons and turns the doctor's pick into a request for a
 * specialist. The picker object holds the state: useLive reads it for rendering, and presses go
 * back to it as calls to select, load again or send. The list is loaded when the dialog mounts,
 * and the picker is told to hide when it unmounts, so a parent opens and closes the dialog simply
 * by rendering it or not.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { PatientPicker } from './PatientPicker'

interface PatientPickerDialogProps {
  picker: PatientPicker
  /**
   * Runs only after the request has gone through, just before onClose.
   */
  onRequested: () => void
  onClose: () => void
}

/** The doctor says who the patient is, and asks for a specialist. It is open while it is mounted. */
export function PatientPickerDialog({ picker, onRequested, onClose }: PatientPickerDialogProps) {
  const t = useTranslation()
  const { patients, selection, sessionId, isBusy, notice } = useLive(picker.state)
  // The picker hears of both directions of a visibility change, when the tab is hidden and when it
  // comes back. readNow is passed without its object, so it must work without `this`, and adding
  // and removing need the same function reference or the listener would outlive the dialog. If
  // another picker is passed in, the cleanup hides the old one before the new one loads.
  useEffect(() => {
    picker.loadHandoffPatients()
    document.addEventListener('visibilitychange', picker.readNow)
    return () => {
      document.removeEventListener('visibilitychange', picker.readNow)
      picker.hide()
    }
  }, [picker])

  // A falsy result leaves the dialog open with the selection and any notice in view, so the doctor
  // can press again. The parent hears of the request before the dialog closes.
  async function send() {
    if (!(await picker.sendSpecialistRequest())) return
    onRequested()
    onClose()
  }

  return (
    <TitledDialog
      title={t('Request Specialist')}
      description={t(
        'Who is the patient? They decide what happens if the specialist drops after you have left.',
      )}
      onClose={onClose}
      className="max-w-md"
    >
      <fieldset disabled={isBusy} aria-label={t('Patient')} className="flex min-w-0 flex-col gap-2">
        {patients.map(({ participantId, name, ambiguous, ambiguousReason }) => (
          <label
            key={participantId}
            className="flex min-h-11 items-center gap-3 rounded-lg border px-3 py-2 text-sm has-checked:border-primary has-checked:bg-primary/10"
          >
            <input
              type="radio"
              name="patient"
              className="size-4 accent-primary"
              disabled={ambiguous}
              checked={participantId === selection?.participantId}
              onChange={() => picker.select(participantId)}
            />
            <span className="min-w-0 flex-1 font-medium wrap-anywhere">{name}</span>
            {ambiguous && (
              <span className="text-xs text-warning">
                {ambiguousReason === 'reconnecting' ? t('Reconnecting') : t('Same name as someone else')}
              </span>
            )}
          </label>
        ))}
        {sessionId && patients.length === 0 && (
          <p className="text-sm text-muted-foreground">{t('No patient is in the call yet.')}</p>
        )}
      </fieldset>
      {patients.some(({ ambiguousReason }) => ambiguousReason === 'same_name') && (
        <p className="text-sm text-muted-foreground">
          {t(
            'If the patient has joined twice, ask them to leave on one device. If these are two people, ask one to come back under another name.',
          )}
        </p>
      )}
      {notice && <Alert severity="warning">{t(notice)}</Alert>}
      <DialogFooter>
        <Button
          variant="ghost"
          className="sm:mr-auto"
          disabled={isBusy}
          onClick={() => picker.loadHandoffPatients()}
        >
          <RefreshCw aria-hidden />
          {t('Refresh people')}
        </Button>
        <Button disabled={isBusy || !selection || !sessionId} onClick={() => void send()}>
          {isBusy && <Spinner />}
          {t('Confirm and request')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
