/*
 * Puts a button on a Clinic Room that opens its specialist requests in a dialog. Given a session
 * id, the dialog also offers a switch between that visit and all visits. The switch works by
 * passing the session id on to the section below or leaving it out.
 */
import { History } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { HandoffHistorySection } from './HandoffHistorySection'

interface HandoffHistoryButtonProps {
  roomId: string
  /**
   * An empty name counts as missing: the button's label then speaks of "this Clinic Room", and the
   * title of "Clinic Room".
   */
  roomName?: string
  sessionId?: string
  inCall?: boolean
}

/** Opens the specialist requests of a Clinic Room. */
export default function HandoffHistoryButton({
  roomId,
  roomName,
  sessionId,
  inCall = false,
}: HandoffHistoryButtonProps) {
  const t = useTranslation()
  // Kept outside the dialog's content, so the chosen scope is still there when the dialog is
  // closed and opened again.
  const [isThisVisit, setThisVisit] = useState(true)
  // Draws one half of the switch. The value is what a click sets, and aria-pressed tells a screen
  // reader which half is on.
  const scope = (label: string, value: boolean) => (
    <Button
      size="sm"
      variant={isThisVisit === value ? 'default' : 'outline'}
      aria-pressed={isThisVisit === value}
      onClick={() => setThisVisit(value)}
    >
      {label}
    </Button>
  )
  // Stands below the hooks because React needs them called in the same order on every render, also
  // while there is no room.
  if (!roomId) return null
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button
          variant="outline"
          size="sm"
          className="self-start"
          aria-label={t('Handoff history for {room}', { room: roomName || t('this Clinic Room') })}
        >
          <History aria-hidden />
          {t('History')}
        </Button>
      </DialogTrigger>
      <DialogContent className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>
            {roomName || t('Clinic Room')} · {t('Handoff history')}
          </DialogTitle>
          <DialogDescription>
            {inCall
              ? t('Read your saved handoffs while the call continues.')
              : t('Specialist requests and earlier claims saved for this Clinic Room.')}
          </DialogDescription>
        </DialogHeader>
        {sessionId && (
          <div className="flex gap-2">
            {scope(t('Current visit'), true)}
            {scope(t('All visits'), false)}
          </div>
        )}
        <HandoffHistorySection {...{ roomId, inCall }} sessionId={isThisVisit ? sessionId : undefined} />
      </DialogContent>
    </Dialog>
  )
}
