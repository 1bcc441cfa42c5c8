import { Suspense } from 'react'
import { Toaster } from '@/components/toasts/Toaster'
import { questionsAreDue } from '@/lib/dialogs/overlays'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { loadSanitizer } from '@/lib/safety/trustedTypes'

const Questions = lazyExtra(() => import('./Questions'), questionsAreDue)

// By now the page rests; an outside script that writes HTML finds it cleaned, not refused.
void loadSanitizer().catch(() => {})

/** What lies above every page. */
export default function Overlays() {
  return (
    <>
      <Toaster position="top-center" richColors closeButton />
      <Suspense>
        <Questions />
      </Suspense>
    </>
  )
}
