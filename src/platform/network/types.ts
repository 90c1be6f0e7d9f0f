export interface NetworkState {
  /** Null while unknown. */
  isConnected: boolean | null;
  /** Null while unknown. */
  isInternetReachable: boolean | null;
  /** Such as "wifi", "cellular", "none" or "unknown". */
  type: string;
}

export interface Network {
  read(): Promise<NetworkState>;
  /** Tells the present state first, then each change. Answers how to stop. */
  subscribe(listener: (state: NetworkState) => void): () => void;
}
