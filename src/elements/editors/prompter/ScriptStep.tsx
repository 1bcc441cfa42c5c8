/*
 * Edits the prompter's name and script, with the script typed or taken from a text file. Both ways
 * end in the draft's content, from which the word count and reading time are worked out on each
 * render. An import returns to the writing tab, so its result can be read and changed there.
 */
import { FileUp } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { formatMinuteClock } from '@/lib/time/formats'
import { countWords, withImportedScript, type PrompterPayload } from '../../records/prompter'
import { useFileChooser } from '../shared/files/useFileChooser'
import type { ElementDraft } from '../shared/useElementDraft'

/** The script, typed or read from a text file. */
export function ScriptStep({ draft, patch, setDraft, setError }: ElementDraft<PrompterPayload>) {
  const t = useTranslation()
  const [tab, setTab] = useState('write')
  const [isReading, setReading] = useState(false)
  const count = countWords(draft.content)
  // Words divided by words a minute gives minutes, and times 60 gives seconds: 300 words at 150 a
  // minute make 2 minutes, so 120 is formatted. The lower bound of 1 keeps a target of 0 from
  // dividing by zero.
  const time = formatMinuteClock((count / Math.max(1, draft.settings.targetWpm)) * 60)

  // Clears the last error first, so that an old message does not stand beside a new attempt.
  // isReading disables the choose button until this attempt has ended.
  async function read(file: File) {
    setError(null)
    setReading(true)
    try {
      const script = await file.text()
      // The import is applied to the draft held at this moment, not the one from when the file was
      // chosen, so edits made while the file was read are not lost.
      setDraft((held) => withImportedScript(held, file.name, script))
      setTab('write')
    } catch (error) {
      // The script and the open tab stay as they were: a failed read throws before either is
      // changed.
      logger.error('File read error:', error)
      setError(text('Failed to read file. Please try again.'))
    }
    // Reached after success and failure alike, since the catch above does not rethrow; without it
    // the button would stay disabled.
    setReading(false)
  }
  // The check on `file` covers an empty selection. `void` marks the promise as deliberately not
  // awaited; read reports its own failures.
  const chooser = useFileChooser(
    { accept: '.txt,.md,text/plain,text/markdown' },
    ([file]) => file && void read(file),
  )

  return (
    <>
      <TextField
        label={t('Element Name')}
        placeholder={t('e.g., Opening remarks')}
        maxLength={100}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <Tabs value={tab} onValueChange={setTab} className="flex flex-col gap-4">
        <TabsList className="self-start">
          <TabsTrigger value="write">{t('Write script')}</TabsTrigger>
          <TabsTrigger value="import">{t('Import a file')}</TabsTrigger>
        </TabsList>
        <TabsContent value="write">
          <TextAreaField
            rows={11}
            label={t('Script')}
            placeholder={t('Write or paste what you want to say.')}
            help={t('Words: {count} · Reading time: {time}', { count, time })}
            value={draft.content}
            onChange={(content) => patch({ content })}
          />
        </TabsContent>
        <TabsContent value="import">
          <div className="flex flex-col items-center gap-3 rounded-xl border border-dashed p-8 text-center">
            <FileUp aria-hidden className="size-8 text-muted-foreground" />
            <p className="text-sm text-muted-foreground">
              {t('The text of a .txt or .md file replaces the script.')}
            </p>
            <Button variant="outline" disabled={isReading} onClick={chooser.open}>
              {t('Choose a file')}
            </Button>
            {chooser.input}
          </div>
        </TabsContent>
      </Tabs>
    </>
  )
}
