export interface PickedDocument {
  /** An address that `files` accepts. */
  uri: string;
  name: string;
  mimeType?: string;
  /** In bytes; not every source tells it. */
  size?: number;
}

/** Asks for one file, of any type or only of one such as "application/pdf". Null when the user chose none. */
export type PickDocument = (type?: string) => Promise<PickedDocument | null>;

export type CanPickDocuments = () => boolean;
