/** The help chat, over any screen. */
export const HelpChatModal = () => null;
