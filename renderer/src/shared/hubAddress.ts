import { str } from './records/record'

const HUB_HOSTS = ['huggingface.co', 'hf.co']

/** The address as it came; empty unless it leads to the hub itself. */
export function hubAddress(value: unknown): string {
  const address = str(value, '')
  if (!URL.canParse(address)) return ''
  const { protocol, host } = new URL(address)
  return protocol === 'https:' && HUB_HOSTS.includes(host) ? address : ''
}
