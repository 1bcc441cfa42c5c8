/*
 * Shows a picture or its substitute, and remembers which address failed to load.
 */
import { Package } from 'lucide-react'
import { useState } from 'react'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'

/** A product's picture as a square; a package where there is none or it fails to load. */
export function ProductPicture({ image, className }: { image?: string; className?: string }) {
  // Holds the failed address, not a mere flag: when the image prop changes, the new one no longer
  // matches and gets its own try.
  const [broken, setBroken] = useState('')
  // A falsy result from safeLink leads to the package icon as well.
  const address = image === broken ? null : safeLink(image)
  return (
    <span
      className={cn(
        'grid size-12 shrink-0 place-items-center overflow-hidden rounded-lg border bg-muted',
        className,
      )}
    >
      {address ? (
        <img
          src={address}
          alt=""
          loading="lazy"
          className="aspect-square size-full object-cover"
          onError={() => setBroken(image ?? '')}
        />
      ) : (
        <Package aria-hidden className="size-2/5 text-muted-foreground" />
      )}
    </span>
  )
}
