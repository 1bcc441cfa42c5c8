import { ProfilePhoto } from '@/components/ui/ProfilePhoto'

interface PersonLineProps {
  name: string
  detail: string
  photo?: string
  /** The first letter of the name, unless given. */
  initials?: string
}

/** A person in a list: picture, name, and one more fact under it. */
export function PersonLine({
  name,
  detail,
  photo,
  initials = Array.from(name)[0]?.toUpperCase(),
}: PersonLineProps) {
  return (
    <div className="flex min-w-0 items-center gap-3 text-left">
      <ProfilePhoto
        src={photo}
        fallback={initials}
        className="size-9"
        fallbackClassName="bg-primary/15 text-xs font-semibold text-highlight"
      />
      <div className="min-w-0 text-sm wrap-anywhere">
        <p className="font-medium">{name}</p>
        <p className="text-xs font-normal text-muted-foreground">{detail}</p>
      </div>
    </div>
  )
}
