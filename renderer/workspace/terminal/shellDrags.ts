/** The data type of a drag. Its value is the id of a shell, or `NEW_ITEM_DRAG_ID`. */
export const TERMINAL_DRAG_MIME = 'application/x-brenvik-terminal';
/** Dragged from the sidebar's button for new items. It becomes a shell or a chat where it is dropped. */
export const NEW_ITEM_DRAG_ID = 'new';
