// Dialogs that commands open. A dialog that is built adds itself to `Dialogs` and deletes its row here.

export const dialogs = {}
