// A phone whose user hasn't allowed notifications.

export const getPermissionsAsync = async () => ({ status: 'denied', granted: false, canAskAgain: false });
export const getPresentedNotificationsAsync = async () => [];
export const dismissNotificationAsync = async () => {};
export const setNotificationHandler = () => {};
