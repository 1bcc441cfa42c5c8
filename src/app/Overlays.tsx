import { Suspense } from 'react'
import { Toaster } from '@/components/toasts/Toaster'
import { questionsAreDue } from '@/lib/dialogs/overlays'
import { lazyExtra } from '@/lib/lazy/lazyPage'

const Questions = lazyExtra(() => import('./Questions'), questionsAreDue)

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
