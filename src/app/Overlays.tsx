import { Suspense } from 'react'
import { Toaster } from '@/components/toasts/Toaster'
import { questionsAreDue } from '@/lib/dialogs/overlays'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { loadSanitizer } from '@/lib/safety/trustedTypes'

const Questions = lazyExtra(() => import('./Questions'), questionsAreDue)

// Until the sanitizer is here, the browser refuses HTML that an outside script writes.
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
