/** Done when what runs on the screen is over, such as a closing sheet. An endless animation never is. */
export type WhenIdle = () => Promise<void>;
