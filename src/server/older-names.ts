// PCs are updated one by one. What an earlier Nivra asks for by another name is answered all the same.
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

export const nameNow = (endpoint: string) => names.get(endpoint) ?? endpoint
