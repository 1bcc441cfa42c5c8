/*
 * Asks for channel, uid and role, starting from a given seat, and hands the completed seat to
 * `onJoin`. The fields keep their own values and are read only on submit, so typing does not
 * render the form again. Joining itself, its progress and its failure belong to the parent, which
 * passes them back as `isJoining` and `problem`.
 */
import { Radio } from 'lucide-react'
import type { FormEvent } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardDescription, CardHeader, CardTitle } from '@/components/ui/Card'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Spinner } from '@/components/ui/Spinner'
import { Switch } from '@/components/ui/Switch'
import type { LabSeat } from './MediaLab'

interface JoinFormProps {
  /**
   * Gives the fields their first values only; a later change of this prop does not replace what
   * somebody has typed.
   */
  seat: LabSeat
  /**
   * Disables the only submit button, which also keeps the Enter key from submitting a second time.
   */
  isJoining: boolean
  problem: string | null
  onJoin: (seat: LabSeat) => void
}

/** Where to go and as whom. The address can say it, too: `/__media?channel=demo&uid=1000001&role=audience&height=720`. */
export function JoinForm({ seat, isJoining, problem, onJoin }: JoinFormProps) {
  const submit = (event: FormEvent<HTMLFormElement>) => {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault()
    const fields = new FormData(event.currentTarget)
    // The names must match those of the inputs: a missing field would come out as the text 'null',
    // not as an error.
    const textOf = (name: string) => String(fields.get(name) as string | null).trim()
    // The old seat is spread first, so the fields win and whatever the form does not ask for is
    // passed on unchanged. The role depends on whether `isAudience` is among the fields at all,
    // not on its value.
    onJoin({
      ...seat,
      channel: textOf('channel'),
      uid: Number(textOf('uid')),
      role: fields.has('isAudience') ? 'audience' : 'host',
    })
  }
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <Card className="w-full max-w-sm">
        <CardHeader>
          <CardTitle headingTag="h1" className="text-xl">
            Media network
          </CardTitle>
          <CardDescription>
            Sound and picture without a room around them. Open this page in two windows.
          </CardDescription>
        </CardHeader>
        <CardContent>
          <form onSubmit={submit} className="flex flex-col gap-4">
            <Field label="Channel">
              {(attributes) => <Input {...attributes} name="channel" required defaultValue={seat.channel} />}
            </Field>
            <Field label="Media uid">
              {(attributes) => (
                <Input {...attributes} name="uid" type="number" min={1} required defaultValue={seat.uid} />
              )}
            </Field>
            <div className="flex items-center justify-between gap-4">
              <Label htmlFor="isAudience">Only watch and listen</Label>
              <Switch id="isAudience" name="isAudience" defaultChecked={seat.role === 'audience'} />
            </div>
            {problem && <Alert>{problem}</Alert>}
            <Button type="submit" disabled={isJoining} aria-busy={isJoining}>
              {isJoining ? <Spinner /> : <Radio aria-hidden />}
              Join
            </Button>
          </form>
        </CardContent>
      </Card>
    </main>
  )
}
