import type { FormEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import type { LabSeat } from './MediaLab'

interface JoinFormProps {
  seat: LabSeat
  isJoining: boolean
  onJoin: (seat: LabSeat) => void
}

/** Where to go and as whom. The address can say it, too: `/__media?channel=demo&uid=1000001&role=audience&height=720`. */
export function JoinForm({ seat, isJoining, onJoin }: JoinFormProps) {
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const fields = new FormData(event.currentTarget)
    const textOf = (name: string) => String(fields.get(name) as string | null)
    onJoin({
      ...seat,
      channel: textOf('channel'),
      uid: Number(textOf('uid')),
      role: fields.has('isAudience') ? 'audience' : 'host',
    })
  }
  return (
    <form onSubmit={submit} className="flex max-w-sm flex-col gap-4 rounded-xl border bg-card p-6">
      <div className="flex flex-col gap-2">
        <Label htmlFor="channel">Channel</Label>
        <Input id="channel" name="channel" required defaultValue={seat.channel} />
      </div>
      <div className="flex flex-col gap-2">
        <Label htmlFor="uid">Media uid</Label>
        <Input id="uid" name="uid" type="number" min={1} required defaultValue={seat.uid} />
      </div>
      <label className="flex items-center gap-2 text-sm">
        <input type="checkbox" name="isAudience" defaultChecked={seat.role === 'audience'} />
        Only watch and listen
      </label>
      <Button type="submit" disabled={isJoining}>
        Join
      </Button>
    </form>
  )
}
