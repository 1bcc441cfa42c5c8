/*
 * Shows the form for the contract's name and folder beside the PDF upload area. Values are read
 * from the live editor and written back through `editor.edit`, which gets a function from the old
 * draft to the new one. A file from the hidden chooser and a dropped file take the same path
 * through `upload`. Choosing a page thumbnail ends this step by setting the page and opening the
 * fields step.
 */
import { FolderPlus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { NativeSelectField } from '../../controls/labeledFields'
import { CommitInput, commitTyping } from '../CommitInput'
import { EditorPanel } from '../EditorPanel'
import { type ContractEditor, STEP, UPLOADING } from '../state/ContractEditor'
import { ContractUploadPreview } from './ContractUploadPreview'

function NewFolder({ editor }: { editor: ContractEditor }) {
  const t = useTranslation()
  // Null means that the form is closed and an empty string that it is open with nothing typed, so
  // the two must not be tested as one falsy value.
  const [name, setName] = useState<string | null>(null)
  if (name === null)
    return (
      <Button type="button" variant="outline" size="sm" className="self-start" onClick={() => setName('')}>
        <FolderPlus aria-hidden />
        {t('New folder')}
      </Button>
    )
  // Enter in the name field submits as well. With a blank name the submit button is disabled, and
  // the browser then blocks Enter too.
  return (
    <form
      className="grid gap-3 rounded-xl border p-3"
      onSubmit={(event) => {
        // A plain submit would reload the page and lose the draft.
        event.preventDefault()
        // The form closes only if the folder was made. Otherwise the typed name stays for another
        // try.
        void editor.createFolder(name).then((wasMade) => wasMade && setName(null))
      }}
    >
      {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- it takes the place of the button that was pressed */}
      <TextField autoFocus label={t('Folder name')} maxLength={255} value={name} onChange={setName} />
      <div className="flex justify-end gap-2">
        <Button type="button" variant="ghost" size="sm" onClick={() => setName(null)}>
          {t('Cancel')}
        </Button>
        <Button type="submit" variant="outline" size="sm" disabled={!name.trim()}>
          {t('Create folder')}
        </Button>
      </div>
    </form>
  )
}

/** The first step: the contract's name, its folder and its PDF. */
export function DocumentStep({ editor, onPage }: { editor: ContractEditor; onPage: (page: number) => void }) {
  const t = useTranslation()
  const { bytes, fileName, operation, isReadingPdf, folders } = useLive(editor.state)
  const { draft, isLocked } = editor
  const chooser = useRef<HTMLInputElement>(null)
  // Looks among the highlighted problems only, so a field that is still empty shows no error until
  // the editor highlights it. The first match is used if a key has several.
  const errorOf = (key: string) => {
    const problem = editor.highlightedProblems.find((one) => one.key === key)
    return problem && t(problem.sentence)
  }
  const upload = (file: File | undefined) => {
    // A drop does not take the focus out of the name input, so its text is committed here before
    // the editor starts on the file.
    commitTyping()
    // The page that was current may not exist in the new PDF, so the count starts over at the
    // first, index 0.
    onPage(0)
    void editor.choosePdf(file)
  }
  return (
    <div className="hv-editor-area">
      <div className="hv-editor-side">
        <EditorPanel
          title={t('Document')}
          hint={t('Signers see this name in their invitation.')}
          disabled={isLocked}
        >
          <Field label={t('Contract name')} error={errorOf('name')}>
            {(attributes) => (
              <CommitInput
                {...attributes}
                maxLength={200}
                value={draft.name}
                onCommit={(name) => editor.edit((next) => ({ ...next, name }))}
              />
            )}
          </Field>
          <NativeSelectField
            label={t('Folder')}
            error={errorOf('folder')}
            value={draft.folderId}
            onChange={(folderId) => editor.edit((next) => ({ ...next, folderId }))}
          >
            <option value="" disabled>
              {t(folders && editor.folders.length === 0 ? 'No folders yet' : 'Choose a folder')}
            </option>
            {editor.folders.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </NativeSelectField>
          <NewFolder editor={editor} />
        </EditorPanel>
      </div>
      <ContractUploadPreview
        bytes={bytes}
        document={draft.document}
        fileName={fileName}
        disabled={isLocked}
        loading={operation === UPLOADING || isReadingPdf}
        onChooseFile={() => chooser.current?.click()}
        onFile={upload}
        onPage={(page) => {
          // The page is set before the step changes. It is kept above the steps, so the fields
          // step opens with it as the current page for its palette.
          onPage(page)
          editor.state.patch({ step: STEP.fields })
        }}
      />
      <input
        ref={chooser}
        hidden
        type="file"
        accept="application/pdf,.pdf"
        aria-label={t('Contract PDF')}
        onChange={({ target }) => {
          // The file is undefined if the list is empty, and `choosePdf` receives that as it is.
          upload(target.files?.[0])
          // Emptied after the file is read, since a browser sends no change event when the same
          // file is chosen twice in a row. Without this, a failed upload could not be repeated
          // with that file.
          target.value = ''
        }}
      />
    </div>
  )
}
