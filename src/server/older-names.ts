// Endpoints that had another name in an earlier Nivra. They are still answered under it, for PCs are updated one by one.
const withoutEnding = [
  'payrollWageGross',
  'payrollAutoInfo',
  'payrollAutoSettingsSave',
  'payrollPendingDates',
  'getPayrollPayments',
  'updatePayrollPayment',
  'deletePayrollPayment',
  'getStatutoryKey',
  'getEmployeeJobData',
  'saveEmployeeJob',
  'saveEmpDesignation',
  'deleteEmpDesignation',
  'saveEmpDepartment',
  'deleteEmpDepartment',
  'saveEmpType',
  'deleteEmpType',
]
const names = new Map(withoutEnding.map(name => [`${name}_desk`, name]))

/** The present name of an endpoint: "saveEmpType_desk" → "saveEmpType". */
export const nameNow = (endpoint: string) => names.get(endpoint) ?? endpoint
