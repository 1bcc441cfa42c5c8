import { Mic, MicOff, Pencil } from 'lucide-react'
import { useRef, useState } from 'react'
import { initialsOf } from '@/lib/initials'
import { useTranslation } from '@/lib/language/translate'
import { displayNameOrFallback } from '@/realtime/room/records/participants/displayNames'
import type { TileFacts } from '../rules/tiles/TileFacts'
import { type Rename, RenameEditor } from './RenameEditor'

/** The state of somebody's microphone, on a dark disc so that it reads on any brand color. */
export function MicrophoneMark({ isMuted }: { isMuted?: boolean }) {
  const t = useTranslation()
  return (
    <span className="hv-microphone-mark">
      {isMuted ? (
        <MicOff role="img" aria-label={t('Muted')} className="text-red-400" />
      ) : (
        <Mic aria-hidden className="text-stage-success" />
      )}
    </span>
  )
}

interface NameTagProps {
  participant: TileFacts
  /** Shows the initials in place of the name. */
  isShort?: boolean
  /** Only on the own tile. */
  onRename?: Rename
}

/** The name and microphone at a tile's lower left. The own name can be changed in place. */
export function ParticipantNameTag({ participant, isShort, onRename }: NameTagProps) {
  const t = useTranslation()
  const [isEditing, setIsEditing] = useState(false)
  /** Set when the editor closes: the button then takes the focus back. */
  const returnsFocus = useRef(false)
  const takeFocus = (button: HTMLButtonElement | null) => {
    if (button && returnsFocus.current) button.focus()
    if (button) returnsFocus.current = false
  }
  const closeEditor = () => {
    returnsFocus.current = true
    setIsEditing(false)
  }
  const fullName = participant.name ? displayNameOrFallback(participant.name, t('Participant')) : ''
  const renameLabel = t('Rename {fullName}', { fullName })
  const name = (
    <span
      data-name-display={isShort ? 'initials' : 'full'}
      title={onRename ? undefined : fullName}
      className="truncate"
    >
      {isShort && fullName ? (
        <span role="img" aria-label={fullName}>
          {initialsOf(fullName)}
        </span>
      ) : (
        fullName
      )}
    </span>
  )
  return (
    <div data-participant-name-tag-anchor="" className="hv-tile-label z-20">
      {isEditing && onRename ? (
        <RenameEditor fullName={fullName} onRename={onRename} onClose={closeEditor} />
      ) : (
        <div data-participant-name-tag="" className="hv-name-tag">
          <MicrophoneMark isMuted={participant.isMuted} />
          {participant.callInterrupted && participant.isCameraOn && (
            <span className="max-w-[45%] shrink-0 truncate text-amber-200">{t('On a call')}</span>
          )}
          {onRename ? (
            <button
              ref={takeFocus}
              type="button"
              title={renameLabel}
              aria-label={renameLabel}
              className="focus-ring flex min-w-0 items-center gap-1.5 rounded-sm"
              onClick={() => setIsEditing(true)}
            >
              {name}
              <Pencil aria-hidden data-name-rename-pencil="" className="size-3 shrink-0 opacity-80" />
            </button>
          ) : (
            name
          )}
        </div>
      )}
    </div>
  )
}
