export interface PushPermission {
  granted: boolean;
  /** iOS shows notices quietly, without having asked the user. */
  isProvisional: boolean;
  canAskAgain: boolean;
}

/** A tap on a notice, pushed or local. */
export interface NoticeTap {
  id: string;
  /** When the notice came, in milliseconds. */
  date: number;
  /** The id of the tapped button, or the push package's own id for a tap on the notice itself. */
  action: string;
  data: unknown;
}

/** Notices that come from the backend, and taps on all notices. */
export interface Push {
  isRealPhone: () => boolean;
  readPermission: () => Promise<PushPermission>;
  askPermission: () => Promise<PushPermission>;
  /** This phone's address at the push service. */
  token: (projectId: string) => Promise<string | null>;
  /** Gives the notices of a category a button, which brings the app to the front. */
  setCategoryButton: (category: string, button: { id: string; title: string }) => Promise<void>;
  onTap: (listener: (tap: NoticeTap) => void) => void;
  /** Calls `listener` with the data of each notice that comes while the app is in front. */
  onReceive: (listener: (data: unknown) => void) => () => void;
  /** The tap that started the app. It is returned once. */
  takeLaunchTap: () => NoticeTap | null;
}
