/** The part of a file that a player asks for, or all of it. */
export const rangeOf = (header: string | undefined, size: number) => {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return (from || to) && start <= end ? { start, end, partial: true } : { start: 0, end: size - 1, partial: false }
}
