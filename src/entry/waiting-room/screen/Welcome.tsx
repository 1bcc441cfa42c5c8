import { useTranslation } from '@/lib/language/translate'
import { sanitizeImageUrl } from '@/lib/safety/recordImages'

/** The picture that the host chose for the room. */
export function CoverImage({ address }: { address?: string | null }) {
  const cover = sanitizeImageUrl(address)
  if (!cover) return null
  return (
    <img
      key={cover}
      src={cover}
      alt=""
      referrerPolicy="no-referrer"
      className="aspect-[5/2] max-h-64 w-full border-b object-cover max-lg:border-t"
      // Nobody misses a picture they have never seen.
      onError={({ currentTarget }) => (currentTarget.hidden = true)}
    />
  )
}

interface WelcomeProps {
  title?: string | null
  sessionTitle?: string | null
  welcomeMessage?: string | null
  subText?: string | null
}

/** Where the guest is, and what the host says to everybody who waits there. */
export function Welcome({ title, sessionTitle, welcomeMessage, subText }: WelcomeProps) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-3">
      <h1 className="line-clamp-3 text-2xl font-semibold text-balance wrap-anywhere sm:text-3xl">
        {title || sessionTitle || t('Waiting room')}
      </h1>
      {welcomeMessage && (
        <p className="text-base text-pretty wrap-anywhere whitespace-pre-line">{welcomeMessage}</p>
      )}
      {subText && (
        <p className="text-sm text-pretty wrap-anywhere whitespace-pre-line text-muted-foreground">
          {subText}
        </p>
      )}
    </div>
  )
}
