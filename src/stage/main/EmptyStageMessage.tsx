/*
 * Shows a centred notice whose words depend on the breakout room's name and on whether the session
 * has joined. A room name takes precedence; without one, wasTaken decides between the two wordings
 * for an empty stage.
 */
import { Users } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useRealtimeSession } from '@/realtime/engine/useRealtimeSession'
import { useMeetingState } from '@/realtime/room/useMeetingState'

/**
 * The stage while nobody is on it, perhaps because the host is cut off. Before the page has joined it knows of nobody, and says
 * nothing.
 */
export function EmptyStageMessage({ wasTaken = false }: { wasTaken?: boolean }) {
  const t = useTranslation()
  // Undefined without a breakout channel, which leads to the general wording.
  const room = useMeetingState(({ breakoutChannel }) => breakoutChannel?.roomName)
  const isJoined = useRealtimeSession(({ joined }) => joined)
  // A room name is enough to speak, even while joined is still false.
  if (!room && !isJoined) return null
  // Chosen in any case, but shown only when there is no room name.
  const nobody = wasTaken ? t('Nobody is on stage right now') : t('Nobody is on stage yet')
  return (
    <div
      role="status"
      className="absolute inset-0 flex flex-col items-center justify-center gap-3 p-6 text-center"
    >
      <div className="grid size-14 place-items-center rounded-2xl border bg-white/5 text-white/60">
        {room ? (
          <span className="size-3 rounded-full bg-stage-success motion-safe:animate-breathe" />
        ) : (
          <Users aria-hidden className="size-6" />
        )}
      </div>
      <p className="max-w-full text-base font-medium">{room ? t("You're in {room}", { room }) : nobody}</p>
      {room && (
        <p className="max-w-xs text-sm text-muted-foreground">
          {t("Nobody here is on camera yet. You'll see them as soon as they are.")}
        </p>
      )}
    </div>
  )
}
