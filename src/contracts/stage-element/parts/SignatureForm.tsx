/*
 * Collects one signature as a drawing or as typed text and hands it to onSign. Submitting runs the
 * checks for the chosen method, then waits for the result: true closes the form through onDone,
 * false leaves it open with its input. The busy flag of that action disables Cancel and Save
 * meanwhile, so the form cannot be cancelled in the middle of a save.
 */
import { Eraser } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { Tabs, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import type { DrawnOrTyped } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { canReadDrawings, DRAWING_IS_HIDDEN } from '../../core/signature/canReadDrawings'
import { getSignatureFontFamily } from '../../core/signature/signatureFonts'
import type { SignatureMark } from '../contractChanges'
import { SignaturePad } from './SignaturePad'
import { useSignaturePad } from './useSignaturePad'

/**
 * The tuple type of methods rules out an empty list, so methods[0] below always exists. With a
 * single method the tabs are left out.
 */
interface SigningFormProps {
  methods: readonly [DrawnOrTyped, ...DrawnOrTyped[]]
  /** Returns whether the signature was stored; if not, what was drawn stays. */
  onSign: (mark: SignatureMark) => Promise<boolean>
  /**
   * Called after a stored signature and also by Cancel, so it says that the form is finished and
   * not that somebody signed.
   */
  onDone: () => void
}

/**
 * React calls a ref with the element on mount and with null on removal, hence the `?.`. It stands
 * outside the component to keep one identity; an inline function would be called again after each
 * render and scroll the page while somebody types.
 */
function showWhole(form: HTMLElement | null): void {
  form?.scrollIntoView({ block: 'nearest' })
}

/** Takes one signature, drawn or typed. */
export function SignatureForm({ methods, onSign, onDone }: SigningFormProps) {
  const t = useTranslation()
  const pad = useSignaturePad({ color: '#000', widthPx: 2, fitsBox: true })
  const [method, setMethod] = useState(methods[0])
  // Held here and not in the input, so the typed name survives a switch to drawing and back.
  const [typed, setTyped] = useState('')
  // The first check that fails shows its message and ends the run before onSign. Typed text is
  // trimmed for both the check and the result: '  x  ' is stored as 'x', and '   ' is refused.
  // Whether drawings can be read matters only for a drawn signature, so typing still works where
  // they cannot.
  const signing = useAction(async () => {
    const isTyped = method === 'typed'
    if (isTyped && !typed.trim()) toast.error(t('Please type your signature'))
    else if (!isTyped && pad.isEmpty()) toast.error(t('Please provide a signature'))
    else if (!isTyped && !canReadDrawings()) toast.error(t(DRAWING_IS_HIDDEN))
    else if (await onSign({ method, data: isTyped ? typed.trim() : pad.toDataURL() })) onDone()
  })
  return (
    <form
      ref={showWhole}
      className="flex scroll-m-4 flex-col gap-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page, losing the
        // signature. Pressing Enter in the name field comes through here too.
        event.preventDefault()
        void signing.run()
      }}
    >
      {methods.length > 1 && (
        <Tabs value={method} onValueChange={(chosen) => setMethod(chosen as DrawnOrTyped)}>
          <TabsList className="w-full *:flex-1">
            <TabsTrigger value="drawn">{t('Draw Signature')}</TabsTrigger>
            <TabsTrigger value="typed">{t('Type Name')}</TabsTrigger>
          </TabsList>
        </Tabs>
      )}
      {method === 'typed' ? (
        <Input
          aria-label={t('Type your signature')}
          placeholder={t('Type your signature')}
          maxLength={200}
          value={typed}
          className="h-16 text-3xl md:text-3xl"
          style={{ fontFamily: getSignatureFontFamily('script') }}
          onChange={({ target }) => setTyped(target.value)}
        />
      ) : (
        <SignaturePad pad={pad} />
      )}
      <div className="flex flex-wrap justify-end gap-1">
        {method === 'drawn' && (
          <Button
            type="button"
            variant="ghost"
            size="icon"
            aria-label={t('Clear')}
            className="mr-auto"
            onClick={pad.clear}
          >
            <Eraser aria-hidden />
          </Button>
        )}
        <Button type="button" variant="ghost" disabled={signing.isBusy} onClick={onDone}>
          {t('Cancel')}
        </Button>
        <Button disabled={signing.isBusy} aria-busy={signing.isBusy}>
          {signing.isBusy && <Spinner />}
          {t('Save signature')}
        </Button>
      </div>
    </form>
  )
}
