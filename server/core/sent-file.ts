/** A file that came with a request, in the memory of that request. A usual `File` would be copied there and back. */
export class SentFile {
  constructor(
    readonly name: string,
    readonly bytes: Uint8Array,
  ) {}
}
