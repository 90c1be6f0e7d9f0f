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
  /** Calls the listener with the present state, and then at each change. */
  subscribe(listener: (state: NetworkState) => void): () => void;
}
