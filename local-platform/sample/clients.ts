/**
 * The school's customers. They first leave their address at an event, then have a call, and then
 * get a contract.
 */
export const CLIENTS = {
  tamsin: { name: 'Tamsin Cole', company: 'Harrow Lane Café', email: 'tamsin@harrowlane.example' },
  marcus: { name: 'Marcus Ode', company: 'Brightwater Hotel', email: 'marcus@brightwater.example' },
  ravi: { name: 'Ravi Menon', company: 'Saltings Supper Club', email: 'ravi@saltings.example' },
  petra: { name: 'Petra Lund', company: 'Lund Architects', email: 'petra@lund.example' },
  jonah: { name: 'Jonah Feld', company: 'Feld & Daughters', email: 'jonah@feld.example' },
  anouk: { name: 'Anouk Visser', company: 'The Quiet Spoon', email: 'anouk@quietspoon.example' },
  hester: { name: 'Hester Vane', company: 'Vane Books', email: 'hester@vanebooks.example' },
  milo: { name: 'Milo Castell', company: '', email: 'milo.castell@example.com' },
} as const
