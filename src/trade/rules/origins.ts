/** What a document may be made of, by kind, and the key of each there: nothing for one that was typed. */
export interface Origins {
  salesOrder?: number
  purchaseOrder?: number
}
