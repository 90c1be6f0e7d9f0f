/** Call it while the app's code loads. Answers whether the system starts the app in the background. */
export const installHeadlessKeepAlive = (): boolean => false;
