import { Pointer, Tv } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

/** Switches between a picture that shows the host's cards already, and the cards themselves over a veil. */
export function TakePart({ isOpen, onChange }: { isOpen: boolean; onChange: (isOpen: boolean) => void }) {
  const t = useTranslation()
  const Icon = isOpen ? Tv : Pointer
  return (
    <>
      {isOpen && <div className="absolute inset-0 z-30 bg-black/80 backdrop-blur-xl" />}
      <Button
        variant={isOpen ? 'outline' : 'default'}
        className="absolute top-2 right-2 z-50 rounded-full shadow-lg md:top-4 md:right-1/2 md:translate-x-1/2"
        onClick={() => onChange(!isOpen)}
      >
        <Icon aria-hidden />
        {isOpen ? t('Show video') : t('Take part')}
      </Button>
    </>
  )
}
