/** Done when what runs on the screen is over, such as a closing sheet. A spinner isn't waited for. */
export type WhenIdle = () => Promise<void>;
