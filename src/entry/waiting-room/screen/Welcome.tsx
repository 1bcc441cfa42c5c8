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
      // A picture that fails to load leaves no gap.
      onError={({ currentTarget }) => (currentTarget.hidden = true)}
    />
  )
}

interface HostWordsProps {
  welcomeMessage?: string | null
  subText?: string | null
}

/** What the host says to everybody who waits. */
export const HostWords = ({ welcomeMessage, subText }: HostWordsProps) => (
  <>
    {welcomeMessage && (
      <p className="text-base text-pretty wrap-anywhere whitespace-pre-line">{welcomeMessage}</p>
    )}
    {subText && (
      <p className="text-sm text-pretty wrap-anywhere whitespace-pre-line text-muted-foreground">{subText}</p>
    )}
  </>
)

/**
 * The host's texts and the room's picture on a card of their own; nothing if the host has set
 * neither.
 */
export function HostNote({ coverImage, ...words }: HostWordsProps & { coverImage?: string | null }) {
  const hasWords = !!(words.welcomeMessage || words.subText)
  if (!hasWords && !coverImage) return null
  return (
    <div className="w-full overflow-hidden rounded-2xl border bg-card/60">
      <CoverImage address={coverImage} />
      {hasWords && (
        <div className="flex flex-col gap-2 px-6 py-5">
          <HostWords {...words} />
        </div>
      )}
    </div>
  )
}

interface WelcomeProps extends HostWordsProps {
  title?: string | null
  sessionTitle?: string | null
}

/** The room's name and the host's texts. */
export function Welcome({ title, sessionTitle, ...words }: WelcomeProps) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-3">
      <h1 className="line-clamp-3 text-2xl font-semibold text-balance wrap-anywhere sm:text-3xl">
        {title || sessionTitle || t('Waiting room')}
      </h1>
      <HostWords {...words} />
    </div>
  )
}
